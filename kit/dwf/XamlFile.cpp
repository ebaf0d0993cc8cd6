/*
 * Reads an XML page piece by piece and gives out drawing objects one at a time. readNext() goes to
 * the Reader, which first empties its painter and then moves the markup on, token by token, until
 * the painter has something again. A stack of open canvases, the page at the bottom, tells how
 * content is placed and whether it is wanted. Damage to a single graphic is noted as a loss and
 * passed over, while damage to the markup itself raises OdError.
 */
#include "kit/dwf/XamlFile.h"

#include <algorithm>
#include <cmath>

#include "kit/dwf/XamlPainter.h"
#include "kit/runtime/OdLimits.h"

namespace {

constexpr double kFewestUnits = 1000;  // across the paper, for a package's own logical units
constexpr double kOwnUnits = 960000;   // across the paper otherwise

bool hasCanvas(const std::vector<uint8_t>& page, const OdString& name) {
  for (QXmlStreamReader xml(xamlText(page)); !xml.atEnd();)
    if (xml.readNext() == QXmlStreamReader::StartElement && xml.attributes().value("Name") == name)
      return true;
  return false;
}

}  // namespace

bool WT_XAML_Page::hasLogicalUnits() const {
  const double unit = std::sqrt(std::fabs(transform.det()));
  const double size = std::max(paperWidth, paperHeight);
  // On paper 297 across, a unit may be 0.297 at most, and at least so long that about 8.6 billion
  // of them span the paper.
  return unit * kFewestUnits <= size && unit * UINT32_MAX * 2 >= size;
}

OdGeMatrix2d WT_XAML_Page::logicalToPaper() const {
  if (hasLogicalUnits()) return transform;
  return OdGeMatrix2d::scaling(std::max(paperWidth, paperHeight) / kOwnUnits);
}

// Walks through the page, canvas by canvas, and has its painter draw what lies in them.
class WT_XAML_File::Reader {
 public:
  Reader(WT_XAML_File& file, DWFInputStream& page, const WT_XAML_Page& sheet,
         WT_OpcResourceMaterializer& parts, DWFInputStream* extension)
      : file_(file),
        text_(dwfReadAll(page)),
        xml_(xamlText(text_)),
        sheet_(sheet),
        painter_(file, parts) {
    if (!sheet_.canvas.isEmpty() && !hasCanvas(text_, sheet_.canvas)) {
      // The sheet's own graphics are then the whole page. For another resource the name stays, so
      // no canvas matches and nothing is drawn.
      if (sheet_.isSheetItself)
        sheet_.canvas.clear();
      else
        file_.addLoss("the page lacks them");
    }
    try {
      if (extension) painter_.readExtension(*extension, sheet_.hasLogicalUnits());
    } catch (const OdError& e) {
      qWarning("WT_XAML_File: %s", e.what());
      file_.addLoss("its layers and units can't be read");
    }
  }

  std::unique_ptr<WT_Object> next() {
    for (;;) {
      // Asked before the markup moves on, as one element may yield several objects or none. At the
      // end of the document advance() still returns true once, so what reachEnd() brings is
      // fetched too.
      if (std::unique_ptr<WT_Object> object = painter_.take()) return object;
      if (!advance()) return nullptr;
    }
  }

 private:
  struct Canvas {
    XamlNode node;         // with its properties, without its content
    bool isWanted = true;  // not where it belongs to another resource of the page
    std::optional<XamlState> state;
  };

  bool advance();
  void startPage();
  void startElement();
  const XamlState& canvasState();
  void lose(const OdError& e);

  WT_XAML_File& file_;
  // Stands before xml_, which is built from it: members are initialised in the order of their
  // declaration.
  std::vector<uint8_t> text_;
  QXmlStreamReader xml_;
  WT_XAML_Page sheet_;
  XamlPainter painter_;
  std::vector<Canvas> open_;  // the page first
};

bool WT_XAML_File::Reader::advance() {
  if (xml_.tokenType() == QXmlStreamReader::EndDocument) return false;
  switch (xml_.readNext()) {
    case QXmlStreamReader::StartElement:
      open_.empty() ? startPage() : startElement();
      break;
    case QXmlStreamReader::EndElement:
      // The stack holds just the page and its canvases, so the end tags of other elements must
      // have been taken by XamlNode::read().
      if (!open_.empty()) open_.pop_back();
      break;
    case QXmlStreamReader::EndDocument:
      painter_.reachEnd();
      break;
    case QXmlStreamReader::Invalid:
      throw OdError(xml_.errorString());
    default:
      break;
  }
  return true;
}

// The page covers the paper, with y running down.
void WT_XAML_File::Reader::startPage() {
  if (xml_.name() != QLatin1String("FixedPage")) throw OdError("not a page");
  // A missing or zero size would divide by zero below.
  const double width = std::max(xml_.attributes().value("Width").toDouble(), 1.0);
  const double height = std::max(xml_.attributes().value("Height").toDouble(), 1.0);
  OdGeMatrix2d toPaper;
  toPaper.entry[0][0] = sheet_.paperWidth / width;
  toPaper.entry[1][1] = -sheet_.paperHeight / height;
  toPaper.entry[1][2] = sheet_.paperHeight;
  XamlState page;
  page.toLogical = sheet_.logicalToPaper().inverse() * toPaper;
  open_.push_back({{}, sheet_.canvas.isEmpty(), page});
}

void WT_XAML_File::Reader::startElement() {
  if (xml_.name() == QLatin1String("Canvas")) {
    if (open_.size() > OdLimits::kXamlCanvases)
      throw OdError("page markup nested too deep or too large");
    // Settles the parent's state while it is still on top; the new canvas will start from it.
    canvasState();
    const XamlNode canvas{"Canvas", xml_.attributes(), {}};
    open_.push_back({canvas, open_.back().isWanted || canvas["Name"] == sheet_.canvas, {}});
    painter_.reach(canvas["Name"]);
    return;
  }
  XamlNode node = XamlNode::read(xml_);
  try {
    if (node.name == "Path" || node.name == "Glyphs") {
      const XamlState& around = canvasState();
      if (open_.back().isWanted) painter_.draw(node, around);
    } else if (node.name.endsWith(".Resources")) {
      // Tested before "Canvas.", which "Canvas.Resources" would match as well. Resources are taken
      // from unwanted canvases too.
      for (const XamlNode& dictionary : node.children) painter_.addResources(dictionary);
    } else if (node.name.startsWith("Canvas.")) {
      open_.back().node.children.push_back(std::move(node));
    }
  } catch (const OdError& e) {
    lose(e);
  }
}

void WT_XAML_File::Reader::lose(const OdError& e) {
  qWarning("WT_XAML_File: %s", e.what());
  file_.addLoss("damaged graphics are left out");
}

// Known once the canvas's content begins: its properties come before that.
const XamlState& WT_XAML_File::Reader::canvasState() {
  Canvas& canvas = open_.back();
  if (!canvas.state) {
    // There is one below with a state: the page got its own in startPage(), and a parent canvas
    // was settled before this one was pushed. If stateOf() fails, the canvas keeps the parent's
    // state and the loss is noted once.
    canvas.state = open_[open_.size() - 2].state;
    try {
      canvas.state = painter_.stateOf(canvas.node, *canvas.state);
    } catch (const OdError& e) {
      lose(e);
    }
  }
  return *canvas.state;
}

WT_XAML_File::WT_XAML_File(DWFInputStream& page, const WT_XAML_Page& sheet,
                           WT_OpcResourceMaterializer& parts, DWFInputStream* extension)
    : reader_(std::make_unique<Reader>(*this, page, sheet, parts, extension)) {}
// Defined here, where Reader is complete, as unique_ptr needs that to delete it.
WT_XAML_File::~WT_XAML_File() = default;

std::unique_ptr<WT_Object> WT_XAML_File::readNext() { return reader_->next(); }
