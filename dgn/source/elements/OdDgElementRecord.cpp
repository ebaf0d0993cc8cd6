// An element as a record, and the copies that are made by way of it.
#include <QScopedValueRollback>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"

// --- the record

void OdDgElement::readFromFiler(OdByteReader record, OdDgFiler::Kind kind, OdDgDatabase* database,
                                OdString* warning) {
  // The header is parsed through a filer of its own, and the same whole record is then passed on,
  // so the other overload can place its offsets from the record's first byte.
  CDGDispHeader header;
  OdDgFiler start(record, kind, database);
  header.fields(start);
  readFromFiler(header, record, kind, database, warning);
}

// The record is cut in two: the bytes up to fieldsEnd hold the header and the class's fields,
// those from there to size hold the linkages. Bytes after size are ignored.
void OdDgElement::readFromFiler(CDGDispHeader header, OdByteReader record, OdDgFiler::Kind kind,
                                OdDgDatabase* database, OdString* warning) {
  if (kind != OdDgFiler::kUndo) prepareWrite();
  ++revision_;
  const uint64_t size = header.recordSize();
  // Nothing of the element's header, linkages or fields has been replaced yet when this throws,
  // though the revision has already moved on.
  if (size < header.headerEnd() || size > record.size()) throw OdError(eEndOfFile);
  uint64_t fieldsEnd = header.fieldsEnd();
  // With a size of 100 and a header that ends at 40, a fieldsEnd of 20 sets the warning and one of
  // 120 doesn't. Either way it becomes 100, which leaves an empty slice for the linkages.
  if (fieldsEnd < header.headerEnd() || fieldsEnd > size) {
    // Fields that would end beyond the record are common, and cost nothing: it has no linkages.
    if (warning && fieldsEnd <= size)
      *warning = odFormat("Dgn element %s<%llX> has invalid header data", qPrintable(isA()->name()),
                          static_cast<unsigned long long>(header.elementId));
    fieldsEnd = size;
  }

  // The slice ends where the linkages start, so fields() can't read into them, and it begins at 0
  // because headerEnd() counts from the start of the record.
  OdDgFiler f(record.slice(0, fieldsEnd), kind, database);
  f.in().seek(header.headerEnd());
  // A resident element keeps its own handle. Otherwise copyRecord() would give the copy the id of
  // its source.
  if (isDatabaseResident()) header.elementId = id_.stub()->handle;
  header_ = header;
  is3dAsOwner_ = false;
  if (header_.has(CDGDispHeader::kComplex)) {
    makeComplex();
    uint32_t components = 0;  // counted anew when written
    f.u32(components);
  }
  linkages_.loadAttributeArea(record.slice(fieldsEnd, size - fieldsEnd));
  fields(f);
}

void OdDgElement::readFieldsOnly(OdDgFiler& filer) {
  if (!filer.reading()) throw OdError(eInvalidInput);
  prepareWrite();
  fields(filer);
}

void OdDgElement::writeFieldsOnly(OdDgFiler& filer) {
  if (filer.reading()) throw OdError(eInvalidInput);
  prepareRecord(filer.filerKind());
  fields(filer);
}

// Answers the range stored in the header and computes nothing from the geometry, so it can be
// older than the element's shape until a record for a file is prepared.
OdResult OdDgElement::getElementRange(OdGeExtents3d& range) const {
  if (!header_.blockFollows()) return eInvalidExtents;
  range = header_.display.range();
  return range.isValidExtents() ? eOk : eInvalidExtents;
}

void OdDgElement::loadXAttributes(OdDgXAttributeSet set) {
  // Files hold empty sets too.
  const bool there = set.ownerId || !set.entries().empty();
  // A set with neither owner nor entries is kept as null, so other methods test the pointer alone.
  xAttributes_ = there ? std::make_unique<OdDgXAttributeSet>(std::move(set)) : nullptr;
  attachedDataLoaded();
}

// Such an element isn't shown, and a range of its own would bring it to light.
static bool isMarkedAsPlaceless(const DisplayBlock& display) {
  return display.low[0] == INT64_MIN || display.low[0] == INT64_MAX ||
         display.size[0] == INT64_MIN || display.size[0] == INT64_MAX;
}

// Of a text, only drawing tells how long it is.
static bool isHiddenText(const OdDgElement& e) {
  const auto shape = OdDgGraphicsElement::cast(&e);  // not so a damaged one
  return shape && e.getElementType() == OdDgType::kText && !shape->isDisplayedInView(nullptr);
}

// Programs round differently. A range that holds the element and is next to its own one stays, so
// that what hasn't been touched is saved as it was read.
static void updateRange(DisplayBlock& display, const OdGeExtents3d& extents) {
  constexpr double kSlack = 1;  // UORs
  // With a stored range of 10 to 20, a new one of 11 to 20 gives 1 and 0, and the stored one
  // stays. A new minimum of 9 gives -1 and one of 12 gives 2, and both take the new range.
  const DisplayBlock before = display;
  display.setRange(extents);
  const OdGeVector3d below = display.range().min - before.range().min;
  const OdGeVector3d above = before.range().max - display.range().max;
  for (double slack : {below.x, below.y, below.z, above.x, above.y, above.z})
    if (slack < 0 || slack > kSlack) return;
  display = before;
}

// Brings the header in line with the element before anything is written. The range, the component
// bit and the linkages' modified bits are touched for files only; records for copies or undo carry
// the range as it stands.
void OdDgElement::prepareRecord(OdDgFiler::Kind kind) {
  {
    // Put back even if prepareRecordOwn() throws.
    const QScopedValueRollback<bool> preparing(isPreparing_, true);
    prepareRecordOwn(kind);
  }
  if (!header_.type) {
    header_.type = uint16_t(getElementType());
    if (odDgKeepsKindAsLevel(header_.type)) header_.levelEntryId = uint32_t(getElementSubType());
  }
  if (kind == OdDgFiler::kFile) {
    OdGeExtents3d extents;
    const bool keepsRange =
        !components() && (isMarkedAsPlaceless(header_.display) || isHiddenText(*this));
    if (header_.blockFollows() && !keepsRange && getGeomExtents(extents) == eOk)
      updateRange(header_.display, extents);
    const OdDgElementPtr owner = ownerId().openElement();
    header_.set(CDGDispHeader::kComponent, owner && owner->components());
    linkages_.clearModifiedBits();
  }
  // The bit is only ever set here, so a complex header without components stays complex.
  if (components_ && !components_->ids_.empty()) header_.set(CDGDispHeader::kComplex, true);
}

void OdDgElement::writeToFiler(OdByteWriter& out, OdDgFiler::Kind kind) {
  prepareRecord(kind);
  // The writer may already hold other records, so all offsets are taken relative to this start.
  const uint64_t start = out.tell();
  OdDgFiler f(out, kind, database());
  header_.fields(f);
  if (header_.has(CDGDispHeader::kComplex)) {
    uint32_t count = components_->countComponents();
    f.u32(count);
  }
  fields(f);
  // Both lengths count units of two bytes. If the fields end at byte 101, a zero makes it 102 and
  // attributeOffset becomes (102 - 4) / 2 = 49; 16 bytes of linkages then make wordsToFollow 57.
  if ((out.tell() - start) % 2) out.u8(0);
  header_.attributeOffset = uint32_t((out.tell() - start - 4) / 2);
  linkages_.serialize(out);
  header_.wordsToFollow = uint32_t((out.tell() - start - 4) / 2);
  // The header went out before these two values were known, so they are written over the old ones
  // in place.
  out.patch(start + 8, header_.wordsToFollow);
  out.patch(start + 12, header_.attributeOffset);
}

// --- copies

OdRxObjectPtr OdDgElement::clone() const {
  const OdDgElementPtr copy = isA()->create();
  copy->copyFrom(this);
  return copy;
}

// Writing brings the source's header up to date, which is why the const has to be cast away.
static void copyRecord(const OdDgElement& from, OdDgElement& to, OdDgFiler::Kind kind) {
  OdByteWriter out;
  const_cast<OdDgElement&>(from).writeToFiler(out, kind);
  to.readFromFiler(OdByteReader(out.bytes), kind, from.database());
}

void OdDgElement::copyFrom(const OdRxObject* source) {
  if (!source) throw OdError(eNullObjectPointer);
  if (!source->isKindOf(rxClass())) throw OdError_NotThatKindOfClass(source->isA(), rxClass());
  if (source->isA() != isA()) throw OdError(eWrongObjectType);
  const auto& from = static_cast<const OdDgElement&>(*source);
  if (from.database()) {
    if (!database()) setDatabase(from.database());
    if (database() != from.database()) throw OdError(eWrongDatabase);
  }
  prepareWrite();
  // Going on would erase the components of the source, as it is the same element.
  if (&from == this) return;
  if (components_) components_->eraseAll(rxClass());
  // The record holds neither XAttributes nor the components themselves, only their count, so both
  // are carried over separately below.
  copyRecord(from, *this, OdDgFiler::kCopy);
  OdDgXAttributeSet set = from.xAttributes_ ? *from.xAttributes_ : OdDgXAttributeSet();
  if (xAttributes_) set.merge(*xAttributes_);
  loadXAttributes(std::move(set));
  if (from.components_ && components_) from.components_->copyTo(*components_);
}

// Answers this element itself, not a copy, if it has one form only or already has the wanted one.
// Callers that need a separate object must compare the pointers.
OdDgElementPtr OdDgElement::convertTo(bool is3d) const {
  const int type = getElementType();
  const OdDgForms forms = odDgFormsOf(type);
  const bool twoClasses = forms == OdDgForms::kTwoClasses;
  const bool was3d = twoClasses && type != OdDgType::kCell  // there are many kinds of cells
                         ? getElementSubType() & 1
                         : bool(header_.display.properties & DisplayBlock::k3d);
  if (forms == OdDgForms::kOne || was3d == is3d) return this;
  const OdDgElementPtr other =
      twoClasses ? ElementClassMap::createElement(type, is3d) : OdDgElementPtr(isA()->create());
  if (!other) throw OdError(eNotApplicable);
  other->setDatabase(database());
  copyRecord(*this, *other, is3d ? OdDgFiler::k2dTo3d : OdDgFiler::k3dTo2d);
  // What was flat gets no height in its stored range.
  if (is3d) other->header_.display.low[2] = other->header_.display.size[2] = 0;
  other->changeLinkages([=](OdDgAttributeLinkage& l) { return l.convertTo(is3d); });
  other->loadXAttributes(xAttributes_ ? *xAttributes_ : OdDgXAttributeSet());
  if (components_)
    components_->forEach(kOdDgForRead, [&](OdDgElement& child) {
      const OdDgElementPtr converted = child.convertTo(is3d);
      // An unchanged child still belongs to this element, so a clone of it goes into the other.
      other->components_->append(converted == &child ? OdDgElementPtr(child.clone()) : converted);
    });
  return other;
}

void OdDgElement::copySymbologyFrom(const OdDgElement& other, bool withComponents) {
  prepareWrite();
  if (!database() && other.database()) setDatabase(other.database(), withComponents);
}

void OdDgElement::copySymbologyTo(OdDgReferenceVisitor& v) {
  if (header_.hasDisplay()) {
    v.level(header_.levelEntryId);
    v.lineStyle(header_.display.lineStyle);
    v.color(header_.display.color);
  }
}
