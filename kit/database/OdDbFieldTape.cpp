/*
 * Copies an object by running its fields() twice over one tape in memory. The source's run records
 * each value in order, rewind() turns the tape round, and the new object's run takes the values
 * back in the same order. Group codes are ignored, so both runs must ask for the same types in the
 * same sequence. Ids are recorded as they are and translated on playback.
 */
#include "kit/database/OdDbFieldTape.h"

#include <variant>

#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbFields.h"

namespace {

// Records while it is written to, and plays the same values back when it is read.
class Tape : public OdDbFields {
 public:
  // Poses as a DWG file of the newest release, so fields() takes its DWG branches and DXF-only
  // groups are passed over.
  Tape(OdDbDatabase* source, const OdDbIdTranslation& translate)
      : OdDbFields(false, false, OdDb::kNewest, source), translate_(translate) {}

  void rewind(OdDbDatabase& destination) {
    // next_ is still 0 here, since recording doesn't move it.
    reading_ = true;
    database_ = &destination;
  }

  bool subclass(const char*) override { return true; }
  void point(int, OdGePoint3d& p) override { pass(p); }
  void point2d(int, OdGePoint2d& p) override { pass(p); }
  void rawPoint2d(int, OdGePoint2d& p) override { pass(p); }
  void normal(OdGeVector3d& v, int) override { pass(v); }
  void text(int, OdString& s) override { pass(s); }
  void longText(int, int, OdString& s) override { pass(s); }
  void bytes(int, int, OdBinaryData& data) override { pass(data); }
  void fixedBytes(int, OdBinaryData& data) override { pass(data); }
  // Runs the inner entity's fields on the same tape, without calling its sharedFields().
  void embedded(OdDbEntity& entity) override { entity.fields(*this); }
  void color(int, OdCmColor& c) override { pass(c); }
  void rawColor(int, OdCmColor& c) override { pass(c); }
  void indexColor(int, OdCmColor& c) override { pass(c); }
  void ref(int, OdDbObjectId& id, Ref) override { dataRef(id); }
  void record(int, OdDbObjectId& id, Table, const char*) override { dataRef(id); }
  void dataRef(OdDbObjectId& id) override {
    pass(id);
    if (reading_) id = translate_(id);
  }
  void values(OdResBufPtr& chain) override {
    pass(chain);
    if (reading_) chain = odDbTranslated(chain, translate_);
  }

 protected:
  void number(int, Real, double& v, const double*) override { pass(v); }
  // Flags, enumerations and integers of all sizes arrive as int64_t, as list counts do, so one
  // alternative serves them.
  void wholeNumber(int, Int, int64_t& v, const int64_t*) override { pass(v); }
  void beginList(int, int64_t& n) override { pass(n); }

 private:
  // A reader may leave the last values unread; one that asks for others than were written fails.
  template <class T>
  void pass(T& value) {
    if (!reading_) {
      // The type is named outright so that std::get_if finds the same alternative later. The value
      // is copied because callers often pass a local variable.
      values_.emplace_back(std::in_place_type<T>, value);
      return;
    }
    // The bound is tested first; past the end, or at a value of another type, the result is null
    // and the read fails.
    const T* recorded = next_ < values_.size() ? std::get_if<T>(&values_[next_++]) : nullptr;
    if (!recorded) throw OdError(eDwgObjectImproperlyRead);
    value = *recorded;
  }

  // Only a reference, so the translation must outlive the tape.
  const OdDbIdTranslation& translate_;
  std::vector<std::variant<int64_t, double, OdGePoint2d, OdGePoint3d, OdGeVector3d, OdString,
                           OdBinaryData, OdCmColor, OdDbObjectId, OdResBufPtr>>
      values_;
  size_t next_ = 0;
};

}  // namespace

void odDbCopyFields(OdDbObject& from, OdDbObject& to, OdDbDatabase& destination,
                    const OdDbIdTranslation& translate) {
  Tape tape(from.database(), translate);
  // refs() leaves out ids that are null or erased: of three with one erased, a count of 2 and two
  // ids are recorded.
  from.fields(tape);
  tape.rewind(destination);
  to.fields(tape);
}

OdResBufPtr odDbTranslated(const OdResBufPtr& chain, const OdDbIdTranslation& translate) {
  OdResBufPtr first, last;
  for (OdResBufPtr item = chain; item; item = item->next()) {
    const OdResBufPtr copy = odNew<OdResBuf>(*item);
    // Cuts any link to the source chain before the copy is hung into the new one.
    copy->setNext(nullptr);
    // Only handles are translated; other values are copied unchanged.
    if (copy->type() == OdResBuf::kHandle) copy->set(translate(copy->getObjectId()));
    // The first copy becomes both first and last, and later ones go behind last. An empty chain
    // returns null.
    last = last ? last->setNext(copy) : first = copy;
  }
  return first;
}
