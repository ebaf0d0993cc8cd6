/*
 * Carries the drawing's variables between the groups of the header section and OdDbHeader. Both
 * directions go through anyField(), which picks a field() overload by the type of the member that
 * a row points to, and the reader or writer behind OdDbFields does the rest. Reading takes two
 * runs over the same groups, since names of records can be resolved only when the tables are
 * filled. Around the rows stand the exceptions: units that dimensions shared with the drawing
 * before R13, and variables that only some releases have.
 */
#include "kit/dxf/DxfHeader.h"

#include "kit/database/OdDbArrowheads.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbRecords.h"
#include "kit/dxf/DxfFile.h"
#include "kit/runtime/OdCounted.h"

namespace {

// R13 and R14 have one number where later releases have two variables.
constexpr std::pair<std::string_view, void (*)(OdDbFields&, int, OdDbDimVars&)> kOldVariables[] = {
    {"DIMUNIT", odDbDimUnitField}, {"DIMFIT", odDbDimFitField}};

// --- one overload for each kind of variable

template <class T>
void field(OdDbFields& f, const OdDbHeaderVar& row, T& value) {
  // Serves the types without an overload of their own below.
  odDbVarField(f, row.code, value);
}

void field(OdDbFields& f, const OdDbHeaderVar& row, double& value) {
  // Code 50 marks the angles among the doubles.
  row.code == 50 ? f.angle(row.code, value) : f.real(row.code, value);
}

void field(OdDbFields& f, const OdDbHeaderVar& row, int& value) {
  // A mere switch until 2010. Programs refuse a variable under another code than its release has.
  const bool isSwitch = row.name == std::string_view("XCLIPFRAME") && !f.since(OdDb::kR2010);
  // Reading needs no such distinction, because dxfReadHeader() has already put row.code on the
  // value. On writing, anything but 0 becomes "on" under code 290.
  if (!isSwitch || f.reading()) return f.int16(row.code, value);
  bool isOn = value != 0;
  f.flag(290, isOn);
}

// An id stands in the file either as a handle or as a name. For names the same steps serve both
// ways: the present name goes into f.text(), and only when reading is the name that comes back
// looked up. So the tables must be there by then.
void field(OdDbFields& f, const OdDbHeaderVar& row, OdDbObjectId& id) {
  if (row.target == OdDbHeaderVar::kObjects) return f.ref(row.code, id, OdDbFields::kHardPointer);
  OdDbDatabase& db = *f.database();
  if (row.target == OdDbHeaderVar::kMlineStyles) {
    // These styles are entries of a dictionary and not records of a symbol table, so the
    // dictionary gives their names.
    const OdDbDictionary& styles = *db.dictionaryNamed("ACAD_MLINESTYLE");
    OdString name = styles.nameAt(id);
    f.text(row.code, name);
    if (f.reading()) id = styles.getAt(name);
    return;
  }
  const auto* record = id.get<OdDbSymbolTableRecord>();
  OdString name = record ? record->getName() : OdString();
  f.text(row.code, name);
  if (!f.reading()) return;
  const OdDbSymbolTable* table = db.table(OdDbFields::Table(row.target));
  // A block named here is an arrowhead, so its name goes through odDbArrowNamed() and not straight
  // to the table. Without a table the id becomes null.
  id = row.target == OdDbFields::kBlocks ? odDbArrowNamed(db, name)
       : table                           ? table->getAt(name)
                                         : OdDbObjectId();
}

void anyField(OdDbFields& f, const OdDbHeaderVar& row, OdDbHeader& header) {
  // The row holds one of several kinds of member pointers, and the lambda is compiled for each of
  // them, which selects the overload.
  std::visit([&](auto member) { field(f, row, header.*member); }, row.member);
}

// Before R13 the texts of dimensions follow the units of the drawing.
struct UnitOfDimensions {
  // Pairs a variable of dimensions with the one of the drawing that stands in for it, and with the
  // names by which a file may state the former. laterName stays empty where there is one name
  // only.
  int OdDbDimVars::*dimensions;
  int OdDbHeader::*drawing;
  std::string_view name, laterName;
};
constexpr UnitOfDimensions kUnitsOfDimensions[] = {
    {&OdDbDimVars::DIMLUNIT, &OdDbHeader::LUNITS, "$DIMUNIT", "$DIMLUNIT"},
    {&OdDbDimVars::DIMDEC, &OdDbHeader::LUPREC, "$DIMDEC", {}},
    {&OdDbDimVars::DIMAUNIT, &OdDbHeader::AUNITS, "$DIMAUNIT", {}},
    {&OdDbDimVars::DIMADEC, &OdDbHeader::AUPREC, "$DIMADEC", {}}};

void takeUnitsOfDrawing(const std::vector<DxfGroup>& stated, OdDbHeader& header) {
  // What the file states itself is kept. Without "$DIMDEC" and with a LUPREC of 4, DIMDEC becomes
  // 4.
  for (const UnitOfDimensions& unit : kUnitsOfDimensions)
    if (std::none_of(stated.begin(), stated.end(), [&](const DxfGroup& g) {
          return g.code == 9 && (g.is(unit.name) || g.is(unit.laterName));
        }))
      header.*unit.dimensions = header.*unit.drawing;
}

// ---

bool isReference(const OdDbHeaderVar& row) {
  // The type of the member decides, so ids written as names count as well as those written as
  // handles.
  return std::holds_alternative<OdDbObjectId OdDbHeader::*>(row.member);
}

// Rows without a code and those of later releases are left out, and so are handles of objects that
// the writer doesn't hold. A row with "GUID" in its name must point to an OdString, or std::get
// raises an exception.
bool isStated(const DxfFieldWriter& out, const OdDbHeaderVar& row, const OdDbHeader& header) {
  if (!row.code || !out.since(row.since)) return false;
  if (isReference(row) && row.target == OdDbHeaderVar::kObjects)
    return out.holds(header.*std::get<OdDbObjectId OdDbHeader::*>(row.member));
  // The only texts that can't be empty.
  if (std::string_view(row.name).find("GUID") != std::string_view::npos)
    return !(header.*std::get<OdString OdDbHeader::*>(row.member)).isEmpty();
  return true;
}

}  // namespace

void dxfReadHeader(DxfFieldReader& in, const std::vector<DxfGroup>& header, bool references) {
  OdDbHeader& to = in.database()->rawHeader();
  std::vector<DxfGroup> values;
  int damaged = 0;
  // A variable is a group with code 9 and all groups up to the next such one; i stands at its name
  // and end behind its last value.
  for (size_t i = 0, end; i < header.size(); i = end) {
    damaged += !references && header[i].code == DxfGroup::kDamage;
    end = i + 1;
    while (end < header.size() && header[end].code != 9) ++end;
    // The rows have their names without the "$". Whatever lacks it gets an empty name and is
    // passed over.
    const std::string_view name =
        header[i].view().substr(0, 1) == "$" ? header[i].view().substr(1) : std::string_view();
    if (end == i + 1 || name.empty()) continue;
    values.assign(header.begin() + long(i) + 1, header.begin() + long(end));
    const OdDbHeaderVar* row =
        odDbFindHeaderVar(QString::fromLatin1(name.data(), int(name.size())));
    try {
      // Each run takes only its own kind, so no variable is set twice by the two runs.
      if (row && isReference(*row) == references) {
        values[0].code = int16_t(row->code);  // programs and releases disagree on it
        in.start(values);
        anyField(in, *row, to);
      }
      for (const auto& [old, oldField] : kOldVariables) {
        // These belong to the first run and to files before 2000.
        if (old != name || references || in.since(OdDb::kR2000)) continue;
        in.start(values);
        oldField(in, values[0].code, to);
      }
    } catch (const OdError&) {
      // An unreadable value costs only its own variable; the loop goes on with the next, and one
      // message gives the number.
      ++damaged;
    }
  }
  if (damaged)
    in.database()->messages.push_back(
        odCounted(damaged, "setting(|s) of the drawing (is|are) damaged"));
  // Comes after the loop, as the drawing's units may stand behind those of dimensions in the file.
  if (!references && !in.since(OdDb::kR13)) takeUnitsOfDrawing(header, to);
}

void dxfWriteHeader(DxfFieldWriter& out) {
  OdDbDatabase& db = *out.database();
  const auto variable = [&](std::string_view name) { out.put(9, '$' + std::string(name)); };
  variable("ACADVER");
  for (const auto& [name, number] : kDxfVersions)
    if (number == out.version()) out.put(1, name);
  variable("DWGCODEPAGE");
  out.put(3, std::string_view(odCodePageName(db.codePage())));
  // A copy, so that the units changed below reach the file but not the database.
  OdDbHeader header = db.header();
  // The reverse of takeUnitsOfDrawing(): such a file has one setting for both, and where there are
  // dimensions theirs wins. Negative values become 0, so a DIMADEC of -1 is written as an AUPREC
  // of 0.
  if (!out.since(OdDb::kR13) && db.hadAny(OdDbDimension::rxClass()))
    for (const UnitOfDimensions& unit : kUnitsOfDimensions)
      header.*unit.drawing = std::max(0, header.*unit.dimensions);
  for (const OdDbHeaderVar& row : odDbHeaderVars()) {
    if (!isStated(out, row, header)) continue;
    variable(row.name);
    anyField(out, row, header);
  }
  // True for R13 and R14 only.
  if (out.since(OdDb::kR13) && !out.since(OdDb::kR2000))
    for (const auto& [name, oldField] : kOldVariables) {
      variable(name);
      oldField(out, 70, db.rawHeader());
    }
  if (!out.since(OdDb::kR2000) && out.since(OdDb::kR10)) {
    variable("HANDLING");  // objects have handles
    out.putInteger(70, 1);
  }
  // Releases before R10 get no seed, just as they get no "HANDLING".
  if (out.since(OdDb::kR10)) {
    variable("HANDSEED");
    out.putHandle(5, db.handseed());
  }
}
