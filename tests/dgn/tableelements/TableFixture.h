// What the tests of tables share: finding them, reading them off, and seeing what they draw.
#pragma once

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tableelements/OdDgTableElement.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "tests/support/newDesign.h"

// Goes through every model of the design. The order is that in which the elements are found, and
// tests rely on it when they take the first or the last table.
inline std::vector<OdDgTableElementPtr> tablesOf(OdDgDatabase& design,
                                                 OdDgOpenMode mode = kOdDgForRead) {
  std::vector<OdDgTableElementPtr> tables;
  design.getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
    model.forEachElement(kOdDgForRead, [&](OdDgElement& e) {
      // The walk itself has the elements open for reading only, so each table is opened again by
      // its id in the mode that the caller wants.
      if (OdDgTableElement::cast(&e)) tables.push_back(e.elementId().openElement(mode));
    });
  });
  return tables;
}

// Null gives an empty list, so callers can pass the text of an empty cell, or a failed cast,
// without asking.
inline std::vector<OdDgTextPtr> textsOf(const OdDgTextNode* node) {
  std::vector<OdDgTextPtr> texts;
  if (node)
    node->components()->forEachOf<OdDgText>(kOdDgForRead,
                                            [&](OdDgText& t) { texts.push_back(&t); });
  return texts;
}

// The texts of a cell, with a bar between two.
inline std::string textOf(const OdDgTableElement& table, uint32_t row, uint32_t column) {
  // A cell without text gives an empty string, with no bar.
  QStringList all;
  for (const OdDgTextPtr& text : textsOf(table.getCell(row, column)->getTextElement()))
    all << text->getText();
  return all.join('|').toStdString();
}

// All that a table shows, in a form to compare: each part's kind, look, text and box.
inline std::string pictureOf(const OdDgTableElement& table) {
  // Places are counted in ten-thousandths of the table's width, so pictures don't depend on the
  // unit: in a table 40 wide, x = 20 becomes 5000.
  const double step = table.getWidth() / 1e4;
  std::vector<OdDgElementPtr> parts;
  table.explode(parts);
  QStringList lines;
  const auto describe = [&](const OdDgGraphicsElement& e) {
    OdGeExtents3d box;
    e.getGeomExtents(box);
    OdString line = OdString::number(e.getElementType()) + " " + e.getShownText();
    // The shift keeps values that lie halfway between two steps from falling to either side by a
    // rounding error. Z is left out.
    for (double v : {box.min.x, box.min.y, box.max.x, box.max.y})
      line += " " + OdString::number(std::llround(v / step + 0.123));
    lines << line + OdString(" %1").arg(e.getLineWeight());
  };
  for (const OdDgElementPtr& part : parts) {
    const auto node = OdDgTextNode::cast(part);
    // A text node isn't described itself but by its texts. For any other part the cast gives null,
    // and the loop below then has nothing to do.
    if (!node) describe(*OdDgGraphicsElement::cast(part));
    for (const OdDgTextPtr& text : textsOf(node)) describe(*text);
  }
  return lines.join('\n').toStdString();
}

// Keeps the warnings in the order in which they come, for tests that count them.
struct Listener : OdDgHostAppServices {
  QStringList heard;
  void warning(const OdString& text) override { heard << text; }
};

// A design with a text style whose letters are 1 high and wide.
struct TableDesign : NewDesign {
  // The members are set up in this order, and it matters: the style needs uors for its size, and
  // uors needs the model.
  OdDgElementId model = database->getActiveModelId();
  const double uors = model.open<OdDgModel>()->convertWorkingUnitsToUORs(1);
  const uint32_t style = addStyle("Cells", 1);

  uint32_t addStyle(const OdString& name, double size) {
    const auto record = OdDgTextStyleTableRecord::createObject();
    record->setName(name);
    // Styles are measured in UORs, so a size of 1 is one working unit.
    record->setHeight(size * uors);
    record->setWidth(size * uors);
    database->getTextStyleTable(kOdDgForWrite)->add(record);
    return record->getEntryId();
  }

  // At the origin, with cells 20 wide and 4 high.
  OdDgTableElementPtr addTable(int rows, int columns) {
    // The table goes into the model with which the fixture began, even if a test has since put
    // another design in place of database.
    const auto table = OdDgTableElement::createObject();
    model.open<OdDgModel>(kOdDgForWrite)->addElement(table);
    table->setTextStyleId(style);
    // An index of -1 appends. The sizes are set afterwards and are larger than an empty cell of
    // this style needs, so they hold as given.
    for (int i = 0; i < columns; ++i) table->insertColumn(-1);
    for (int i = 0; i < rows; ++i) table->insertRow(-1);
    for (int i = 0; i < columns; ++i) table->getColumn(uint32_t(i))->setWidth(20);
    for (int i = 0; i < rows; ++i) table->getRow(uint32_t(i))->setHeight(4);
    return table;
  }
};
