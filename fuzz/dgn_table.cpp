// The records of a table and of its prototype, each behind a byte that tells whose it is and two
// bytes of length; or, from a "<" on, the text of one cell. The table is built, drawn, edited and
// stored.
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/tableelements/OdDgSchemaDescriptionXAttribute.h"
#include "dgn/source/tableelements/OdDgTableElement.h"
#include "dgn/source/tableelements/OdDgTableElementSchemaXAttribute.h"
#include "dgn/source/tableelements/OdDgTableRecordSchemas.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/support/dgn.h"

// Table records go straight to the table, while the other two kinds gather on a prototype that
// joins the database only after all input is read.
static void addRecords(OdByteReader in, OdDgTableElement& table) {
  enum Whose { kOfTable, kOfPrototype, kDescription };
  const auto prototype = OdDgTablePrototypeElement::createObject();
  // A record needs its three leading bytes; one or two bytes left over at the end are ignored.
  while (in.left() >= 3) {
    // Any byte is a valid kind: 5 gives 5 % 3 = 2, a description, which goes to the prototype.
    const int whose = in.u8() % 3;
    // A length beyond the end is cut to what is left, so the last record may be shorter than it
    // says.
    const uint64_t wanted = in.u16(), size = std::min(wanted, in.left());
    OdDgProxyXAttribute x(whose == kDescription ? OdDgSchemaDescriptionXAttribute::kHandlerId
                                                : OdDgTableElementSchemaXAttribute::kHandlerId);
    const uint8_t* bytes = in.take(size);
    x.setData({bytes, bytes + size});
    whose == kOfTable ? table.addXAttribute(&x) : prototype->addXAttribute(&x);
  }
  // Without any record for the prototype there is nothing to load, so the database gets a private
  // schema instead.
  if (!prototype->xAttributes()) {
    createPrivateTableSchema(*table.database());
    return;
  }
  prototype->loadXAttributes(*prototype->xAttributes());
  table.database()->getPrototypeElementTable()->add(prototype);
}

static void addText(const QByteArray& xml, OdDgTableElement& table) {
  // The table starts without cells here, so a row and a column must exist before getCell(0, 0) can
  // give one to fill.
  table.insertRow(0);
  table.insertColumn(0);
  OdDgCellTableElementSchema record;
  record.setTextBlock(xml);
  record.setHasTextBlock(true);
  table.getCell(0, 0)->readCellDataRecord(record, {});
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const DgnModule module;
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  const auto table = OdDgTableElement::createObject();
  table->setDatabase(database);
  try {
    // As a kind, "<" is 60 and would mean the table, like 0 or 3, so no kind of record is lost to
    // the text form.
    if (size && data[0] == '<')
      addText({reinterpret_cast<const char*>(data), int(size)}, *table);
    else
      addRecords({data, size}, *table);
    // This bounds the time for one input: 39 rows and 49 columns make 40 * 50 = 2000 and pass, one
    // more row does not. The added ones keep a count of zero from hiding a huge other count.
    if (uint64_t(table->getRowCount() + 1) * (table->getColumnCount() + 1) > 2000) return 0;

    OdGiGeometrySimplifier sink;
    OdGiContextForDgDatabase context(database);
    OdGiBaseVectorizer(sink, &context).draw(*table);
    table->convertTo2d();
    table->transformBy(OdGeMatrix3d::scaling({2, -3, 1}));
    if (const auto cell = table->getCell(0, 0)) cell->setTextElement(cell->getTextElement());
    table->insertColumn(1);
    table->removeRow(0);
    table->clone();
    table->buildFromXAttributes();
  } catch (const OdError&) {
  }
  return 0;
}
