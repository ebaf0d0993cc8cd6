/*
 * Turns the line style definitions of a design into components in the drawing's component
 * dictionary, and ties the topmost one to a linetype through a definition object. attachDefinition
 * sets the style through which all links are resolved, then convertComponent picks the conversion
 * by the kind of resource and is called again for the parts. converted_ maps resources to finished
 * components, so shared parts are made once. attachInternal does the same for the built-in line
 * codes, which need no resource.
 */
#include "dgnimport/LineStyleDefinitions.h"

#include <QFileInfo>
#include <limits>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgnimport/FreeName.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"

namespace TD_DGN_IMPORT {

// --- definitions

void OdDgnLineStyleConverter::store(OdDbLinetypeTableRecord& linetype,
                                    const OdSmartPtr<OdDbLSDefinition>& definition) {
  // Without a component nothing is attached, and the linetype stays a plain one.
  const auto* component = definition->componentId().get<OdDbLSComponent>();
  if (!component) return;
  // The definition carries the same identifier as the component it names.
  definition->setGuid(component->guid());
  linetype.createExtensionDictionary().get<OdDbDictionary>()->setAt(
      OdDbLSObject::dgnLsDefinitionKey(), definition);
}

void OdDgnLineStyleConverter::attachInternal(int code, OdDbLinetypeTableRecord& linetype) {
  const auto definition = odNew<OdDbLSDefinition>();
  definition->setDefinitionFlag0(true);
  definition->setComponentId(getInternalComponent(code, true));
  store(linetype, definition);
}

void OdDgnLineStyleConverter::attachDefinition(const OdDgLineStyleTableRecord& style,
                                               OdDbLinetypeTableRecord& linetype) {
  // Must be set before any conversion, as keep and the convert methods read it. It is a bare
  // pointer, so it is good only while the caller's style lives.
  style_ = &style;
  const auto definition = odNew<OdDbLSDefinition>();
  definition->setDefinitionFlag0(style.getOptionsBit3());
  definition->setDefinitionFlag1(style.getRefersToElementFlag());
  definition->setDefinitionFlag2(style.getOptionsBit7());
  definition->setDefinitionFlag3(style.getOptionsBit5());
  definition->setDefinitionFlag4(style.getFlagsBit1());
  definition->setDescription(linetype.getName());
  // For a style that refers to an element, the scale leads from the units of resolution to the
  // master units of the default model. Without such a model the scale keeps its initial value.
  if (style.getRefersToElementFlag()) {
    const auto model = style.database()->getDefaultModelId().open<OdDgModel>();
    definition->setUnitKind(1);
    if (model) definition->setUnitScale(model->getUnitConversionFactor(kUors, kMasterUnits));
  }
  // Null if the definition can't be converted; store then attaches nothing.
  definition->setComponentId(convertComponent(style.findDefinition()));
  store(linetype, definition);
}

// --- components

template <class Component>
OdSmartPtr<Component> OdDgnLineStyleConverter::make(OdDbLSComponent::Type type,
                                                    const OdString& description) {
  const auto component = odNew<Component>();
  component->setComponentType(type);
  component->setDescription(description);
  // Each component takes the current identifier and moves it on, so those made by one converter
  // differ.
  component->setGuid(nextGuid_);
  OdDbLSObject::incrementGuid(nextGuid_);
  return component;
}

// Files a finished component in the dictionary under a free name and remembers it for its
// resource. From a design "plan.dgn", a pattern with handle 37 is called
// "plan.dgn-StrokePattern-37", or with "_1" added if that is taken. For other styles the file name
// comes from the description, and numbers count up from 1 in place of the handle.
OdDbObjectId OdDgnLineStyleConverter::keep(const OdDbObjectPtr& component,
                                           const OdDgLineStyleResource& from, uint64_t handle,
                                           const char* kind) {
  const bool isOwn = style_->getRefersToElementFlag();
  const QFileInfo file(isOwn ? style_->database()->getFilename() : style_->getDescription());
  const OdString prefix = file.fileName().isEmpty() ? OdString() : file.fileName() + '-';
  const OdString stem = odDbValidName(prefix + kind + '-');
  OdDbDictionary& all = *OdDbLSObject::openComponentDictionary(&drawing_, true);
  const OdString name =
      isOwn ? freeName(all, stem + OdString::number(uint32_t(handle))) : freeName(all, {}, stem);
  // The entry in converted_ is what lets later references find this component.
  return converted_[&from] = all.setAt(name, component);
}

OdDbObjectId OdDgnLineStyleConverter::convertComponent(
    const OdDgLineStyleDefTableRecordPtr& definition) {
  // A link that leads nowhere arrives here as a null definition and gives a null id, which callers
  // have to expect.
  const OdDgLineStyleResource* resource = definition ? definition->getResource() : nullptr;
  if (!resource) return {};
  // Besides sharing parts, this ends the recursion when a compound contains itself.
  const auto known = converted_.find(resource);
  if (known != converted_.end()) return known->second;
  const uint64_t handle = definition->elementId().getHandle();
  if (const auto code = OdDgLineCodeResource::cast(resource))
    return convertStrokePattern(*code, handle);
  if (const auto compound = OdDgCompoundLineStyleResource::cast(resource))
    return convertCompound(*compound, handle);
  if (const auto point = OdDgLinePointResource::cast(resource)) return convertPoint(*point, handle);
  // Other kinds, such as point symbols, can't stand as a component here; convertPoint handles
  // symbols through convertSymbol.
  return {};
}

OdDbObjectId OdDgnLineStyleConverter::convertStrokePattern(const OdDgLineCodeResource& code,
                                                           uint64_t handle) {
  const auto pattern =
      make<OdDbLSStrokePatternComponent>(OdDbLSComponent::kStrokePattern, code.getDescription());
  // If both flags are set, the fraction wins over centering. With neither, the phase is passed on
  // as a plain value.
  if (code.has(code.kPhaseIsFraction)) {
    pattern->setPhaseMode(pattern->kFraction);
    pattern->setPhaseFraction(code.getPhase());
  } else if (code.has(code.kCentered)) {
    pattern->setPhaseMode(pattern->kCentered);
  } else {
    pattern->setPhase(code.getPhase());
  }
  pattern->setIterationLimit(code.has(code.kLimitIterations));
  pattern->setSegmentMode(code.has(code.kRestartAtVertices));
  // Passed on even where the limit is off; the flag above tells whether it applies.
  pattern->setMaxIterations(code.getMaxIterations());
  for (const OdDgLineCodeStroke& from : code.strokes) {
    // The end width counts only if the stroke may change in that direction. A stroke from 1 to 3
    // that may not grow gets width 1 at both ends.
    const bool changes =
        from.has(from.endWidth > from.startWidth ? from.kMayGrow : from.kMayShrink);
    OdDbLSStroke& s =
        pattern->addStroke(from.length, from.startWidth, changes ? from.endWidth : from.startWidth,
                           from.getWidthMode(), from.capMode);
    s.isDash = from.has(from.kDash);
    s.followsCurve = from.has(from.kChord);
    s.isStretchable = from.has(from.kStretchable);
    // This flag and the next are the reverse of the design's bits, and stay off for gaps.
    s.strokeFlag3 = s.isDash && !from.has(from.kModeBit3);
    s.strokeFlag4 = s.isDash && !from.has(from.kModeBit4);
  }
  return keep(pattern, code, handle, "StrokePattern");
}

OdDbObjectId OdDgnLineStyleConverter::convertCompound(const OdDgCompoundLineStyleResource& from,
                                                      uint64_t handle) {
  const auto compound =
      make<OdDbLSCompoundComponent>(OdDbLSComponent::kCompound, from.getDescription());
  // Known before its parts are: it may be one of them.
  const OdDbObjectId id = keep(compound, from, handle, "Compound");
  // A part without a kind is one of the built-in line codes; the rest are looked up through the
  // style. A part that can't be converted is left out, and the others keep their offsets.
  for (const OdDgCompoundComponentInfo& part : from.components) {
    const OdDbObjectId component =
        part.component.kind() ? convertComponent(style_->findDefinition(part.component))
                              : getInternalComponent(int(part.component.internalStyle()), false);
    if (!component.isNull()) compound->addComponent(component, part.offset);
  }
  return id;
}

OdDbObjectId OdDgnLineStyleConverter::convertPoint(const OdDgLinePointResource& from,
                                                   uint64_t handle) {
  const auto point = make<OdDbLSPointComponent>(OdDbLSComponent::kPoint, from.getDescription());
  const auto base = style_->findDefinition(from.base);
  // Only a line code can serve as the base. In place of anything else, or of a missing base, the
  // built-in continuous line is used.
  point->setStrokeComponentId(base && base->resourceAs<OdDgLineCodeResource>()
                                  ? convertComponent(base)
                                  : getInternalComponent(0, false));
  for (const OdDgLinePointSymbolInfo& info : from.symbols) {
    const OdDbObjectId symbol = convertSymbol(info.symbol);
    // A symbol that can't be read costs only itself; the base and the other symbols stay.
    if (symbol.isNull()) continue;
    using Symbol = OdDbLSPointSymbolInfo;
    // The first flag that is set decides, in the order origin, vertices, end. Zero means that the
    // symbol belongs to a numbered stroke.
    const int vertex = info.has(info.kAtOrigin)     ? Symbol::kOrigin
                       : info.has(info.kAtVertices) ? Symbol::kVertices
                       : info.has(info.kAtEnd)      ? Symbol::kEnd
                                                    : 0;
    // One that lies on no stroke leaves the place to that which does.
    if (!vertex && !info.getStrokeMode() && point->findSymbolForStroke(info.strokeNumber)) continue;
    Symbol& s = vertex ? point->setSymbolAtVertex(symbol, vertex)
                       : point->setSymbolForStroke(symbol, info.strokeNumber);
    s.placementFlag0 = !info.has(info.kPlacementBit10);
    // The design marks the exceptions, so clipping and stretching are on unless their bits switch
    // them off.
    s.isClipped = !info.has(info.kNotClipped);
    s.isStretched = !info.has(info.kNotStretched);
    s.placementFlag3 = info.has(info.kPlacementBit11);
    s.hasOwnColor = info.has(info.kOwnColor);
    s.hasOwnWeight = info.has(info.kOwnWeight);
    s.strokeMode = info.getStrokeMode();
    // If both flags are set, the second assignment wins. With neither, the initial placement
    // stays.
    if (info.has(info.kUpright)) s.placementKind = s.kUpright;
    if (info.has(info.kNotTurned)) s.placementKind = s.kNotTurned;
    s.offsetX = info.offset.x;
    s.offsetY = info.offset.y;
    s.angle = info.getAngleRadians();
  }
  // Can wait until the symbols are set, unlike in convertCompound: the base is a stroke pattern,
  // which has no parts that could lead back here.
  return keep(point, from, handle, "Point");
}

OdDbObjectId OdDgnLineStyleConverter::convertSymbol(const OdDgResourceLink& link) {
  const auto definition = style_->findDefinition(link);
  const auto from = definition ? definition->resourceAs<OdDgPointSymbolResource>() : nullptr;
  if (!from) return {};
  // Symbols share the map with the other components, so one used at several places has one block.
  const auto known = converted_.find(from.get());
  if (known != converted_.end()) return known->second;

  const auto symbol = make<OdDbLSSymbolComponent>(OdDbLSComponent::kSymbol, from->getDescription());
  symbol->setSymbolFlag1(from->getFlagsBit0());
  symbol->setSymbolParameter(from->getScale());
  symbol->setSymbolScale(from->getScale());
  symbol->setBlockId(drawing_.recordNamed(OdDbFields::kBlocks, "*A"));
  auto& block = *symbol->blockId().get<OdDbBlockTableRecord>();
  const bool isV7 = link.kind() == link.kPointSymbolV7;
  // The kind of link matters here, as V7 symbols are looked up in their own way.
  const OdDgElementId cellId = from->getSymbolElementId(*style_->database(), link.id, isV7);
  // If the cell can't be opened, the block stays empty but the symbol is still kept.
  if (const auto cell = cellId.open<OdDgCellHeader>())
    cell->components()->forEach(kOdDgForRead, [&block](const OdDgElement& part) {
      OdDgnImportPE::importElement(part, block);
    });
  // A scale of zero is left out because the geometry is divided by it, and a scale of one would
  // change nothing.
  const bool isScaled =
      std::fabs(from->getScale()) > kGeTol && std::fabs(from->getScale() - 1) > kGeTol;
  // The geometry is shrunk by the scale that the symbol itself carries: at scale 4, a line of
  // length 8 is stored with length 2. Its color is left to whatever places the block.
  block.forEachEntity([&](OdDbEntity& e) {
    if (isScaled) e.transformBy(OdGeMatrix3d::scaling(OdGeScale3d(1 / from->getScale())));
    e.setColor(OdCmColor(OdCmColor::kByBlock));
  });
  return keep(symbol, *from, definition->elementId().getHandle(), isV7 ? "SymbolV7" : "Symbol");
}

// --- those that every design has

const std::vector<double>& OdDgnLineStyleConverter::internalDashes(int code) {
  // Positive numbers are dashes, negative ones gaps, and zero is a dot. The row for code 0 is
  // empty because a continuous line has no pattern.
  static const std::vector<double> kDashes[] = {{},
                                                {0, -6},
                                                {4, -4},
                                                {8, -4},
                                                {8, -4, 0, -4},
                                                {2, -4},
                                                {0, -3, 6, -3, 0, -3},
                                                {8, -3, 2, -3}};
  // The code is used directly as an index, so callers must pass 0 to 7.
  return kDashes[code];
}

OdDbObjectId OdDgnLineStyleConverter::getInternalComponent(int code, bool isNamed) {
  constexpr double kUnit = 0.001;
  const OdString key = odFormat("DGN%d", code);
  OdDbDictionary& all = *OdDbLSObject::openComponentDictionary(&drawing_, true);
  // Each code has one component in the drawing. The first request settles its description and
  // flag, and later ones get it whichever way they ask.
  if (all.has(key)) return all.getAt(key);
  const auto component =
      make<OdDbLSInternalComponent>(OdDbLSComponent::kInternal, isNamed ? key : OdString());
  component->setLineCodeNumber(code);
  component->setLineCodeFlag(!isNamed && code);
  // The highest bit repeats the flag: code 3 as a part of another style gives 0x80000003, while
  // code 3 for a linetype of its own stays 3. Code 0 has no flag in either case.
  component->setEffectiveLineCode(int(uint32_t(code) | (component->lineCodeFlag() ? 1u << 31 : 0)));
  // Code 4 gives a dash of 0.008, a gap of 0.004, a dot and another gap of 0.004. The test
  // includes zero, so that a dot counts as a dash and not as a gap.
  for (double dash : internalDashes(code))
    component->addStroke(std::fabs(dash) * kUnit).isDash = dash >= 0;
  // A continuous line is one dash of the greatest possible length.
  if (!code) component->addStroke(std::numeric_limits<double>::max()).isDash = true;
  return all.setAt(key, component);
}

}  // namespace TD_DGN_IMPORT
