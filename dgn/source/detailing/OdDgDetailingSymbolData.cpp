// What a symbol keeps in XAttributes: its links, and its values in two parts. They are written only
// where they no longer agree.
#include "dgn/source/detailing/OdDgDetailingSymbol.h"
#include "dgn/source/xattributes/OdDgDetailingSymbolXAttribute.h"
#include "dgn/source/xattributes/OdDgLinkTree.h"

using Data = OdDgDetailingSymbolXAttribute;
using Symbol = OdDgDetailingSymbol;

void Symbol::addLinkNode(const SharedLinkNode& node) {
  cell().prepareWrite();
  // A null node is passed over without an error.
  if (node) linkNodes_.push_back(node);
}

void Symbol::removeLinkNode(size_t index) {
  cell().prepareWrite();
  linkNodes_.removeAt(index);
}

// The links are the children of the topmost folder, and without one the list stays empty. Values
// whose part isn't stored keep what they had. The flag is cleared at the end, so the stored
// geometry stands as it is.
void Symbol::reloadSymbolData() {
  linkNodes_.clear();
  if (const OdDgLinkTree::Folder root = OdDgLinkTree(cell()).loadTopmost())
    linkNodes_.assign(root->children().begin(), root->children().end());
  for (const auto& x : cell().peekXAttributes(Data::kHandlerId)) {
    const OdSmartPtr<Data> data = Data::cast(x);
    if (!data) continue;
    if (data->getDataKind() == Data::kSymbolData) {
      // Zero stands for a value that is not stored; bubbleDiameter then takes the usual factor.
      sizeFactor_ = data->hasSymbolValue() ? data->getSymbolValue() : 0;
      continue;
    }
    useAnnotationScale_ = data->getUseAnnotationScale();
    annotationScale_ = data->getAnnotationScale();
    flipped_ = data->getFlipped();
    detailRadius_ = data->getDetailRadius();
  }
  isDirty_ = false;
}

void Symbol::writeLinkNodes() {
  const OdDgLinkTree::Folder stored = OdDgLinkTree(cell()).loadTopmost();
  // The stored folder's name is carried over, so that it alone doesn't make the two differ.
  OdDgFolderLinkNode root(stored ? stored->getName() : OdString());
  for (const SharedLinkNode& node : linkNodes_) root.addChild(node);
  // A stored folder is also replaced when the last link is gone. Without one, nothing is written
  // until there is a link.
  if (stored ? !root.isEqual(stored) : root.getChildCount() > 0)
    OdDgLinkTree::store(cell(), root, OdDgLinkTree::kBreadthFirst);
}

// Absolute for numbers up to 1 and relative above: around 1000 the tolerance is a thousand times
// as wide.
static bool differ(double a, double b) {
  return std::fabs(a - b) > kGeTol * std::max(1.0, std::fabs(a));
}

void Symbol::writeValues() {
  const DetailingSymbolType type = getDetailingSymbolType();
  const uint16_t kindMask = type == kSectionMarker ? 15 : type == kTitleText ? 3 : 12;
  // Asked before the loop, because the loop itself adds XAttributes of this kind.
  const bool isAsInFile = !areComponentsInitialized_ && cell().peekXAttribute<Data>();
  for (const Data::DataKind kind : {Data::kViewData, Data::kSymbolData}) {
    OdSmartPtr<Data> data;
    for (const OdDgXAttributePtr& x : cell().getXAttributes(Data::kHandlerId))
      if (const OdSmartPtr<Data> stored = Data::cast(x); stored && stored->getDataKind() == kind)
        data = stored;
    const bool isNew = !data;
    // A symbol that still has the elements of its file is not given a value part that the file
    // left out.
    if (isNew && isAsInFile && kind == Data::kSymbolData) continue;
    if (isNew) {
      data = Data::createObject();
      data->setDataKind(kind);
    }
    if (kind == Data::kViewData) {
      // The mask is set on a new part alone; a stored one keeps its own.
      if (isNew) data->setViewShort(kindMask);
      data->setViewKind(type);
      data->setUseAnnotationScale(useAnnotationScale_);
      data->setFlipped(flipped_);
      // Values within the tolerance are left, so that a stored number isn't replaced by a nearly
      // equal one.
      if (differ(data->getAnnotationScale(), annotationScale_))
        data->setAnnotationScale(annotationScale_);
      if (type == kDetailMarker && differ(data->getDetailRadius(), detailRadius_))
        data->setDetailRadius(detailRadius_);
    } else if (type != kTitleText &&
               differ(data->hasSymbolValue() ? data->getSymbolValue() : 0, sizeFactor_)) {
      data->setSymbolValue(sizeFactor_);
    }
    isNew ? cell().addXAttribute(data) : cell().replaceXAttribute(data);
    if (isNew) odDgEnsureExtendedType(cell(), Data::kHandlerId + 1, 0xFF);
  }
}

void Symbol::writeSymbolXAttributes() {
  // Comes first because a layout sets areComponentsInitialized_, which writeValues asks for.
  rebuildGeometry();
  writeLinkNodes();
  writeValues();
}
