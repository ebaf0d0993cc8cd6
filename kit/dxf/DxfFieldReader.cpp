/*
 * Turns the flat list of an object's groups into field values. start() notes which codes occur,
 * subclass() narrows the window to one section, and the field methods pick groups by code with
 * take(), which marks them so that no second field gets them. Lists and bracketed runs push the
 * window on outer_ and narrow it further, so their calls must be paired. After a first pass
 * startRest() allows a second one over what is left.
 */
#include "kit/dxf/DxfFieldReader.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbSymbolTable.h"

// What follows the mark of an embedded object has the same codes with other meanings.
static bool startsEmbedded(const DxfGroup& g) { return g.code == 101 && g.is("Embedded Object"); }

// Only nine bits of the code are kept, so 1071 falls on the bit of 47. A clear bit proves that a
// code is absent, a set one only that a search is worth while.
static size_t bitOf(int code) { return size_t(code & 511); }

void DxfFieldReader::start(std::vector<DxfGroup>& groups) {
  groups_ = &groups;
  outer_.clear();
  section_ = 0;
  present_.reset();
  for (const DxfGroup& g : groups) present_[bitOf(g.code)] = true;
  hasSections_ = present_[100];
  end_ = groups.size();
  if (present_[101])
    end_ = size_t(std::find_if(groups.begin(), groups.end(), startsEmbedded) - groups.begin());
  window_ = {0, end_, 0};
}

// section_ stays behind the last marker found, so subclass() normally fails in the second pass and
// opens the whole object. Codes of taken groups are struck out: if one 40 was read and another is
// left, 40 stays hidden, or the field that knows it would be overwritten.
bool DxfFieldReader::startRest() {
  const auto isLeft = [](const DxfGroup& g) { return !g.taken; };
  if (std::none_of(groups_->begin(), groups_->end(), isLeft)) return false;
  std::bitset<512> known;
  present_.reset();
  for (size_t i = 0; i < end_; ++i) {
    const DxfGroup& g = (*groups_)[i];
    (g.taken ? known : present_)[bitOf(g.code)] = true;
  }
  present_ &= ~known;
  return true;
}

// Looks from behind the last find to the window's end, then from its start: in a window of 5 to 12
// with at on 9 it tries 9 to 11, then 5 to 8. Repeated codes thus come in file order, and fields
// in an unusual order are still found.
const DxfGroup* DxfFieldReader::take(int code) {
  if (!present_[bitOf(code)]) return nullptr;
  std::vector<DxfGroup>& all = *groups_;
  auto look = [&](size_t from, size_t to) -> const DxfGroup* {
    for (size_t i = from; i < to; ++i)
      if (all[i].code == code && !all[i].taken) {
        all[i].taken = true;
        window_.at = i + 1;
        return &all[i];
      }
    return nullptr;
  };
  if (const DxfGroup* g = look(window_.at, window_.to)) return g;
  return look(window_.from, window_.at);
}

DxfGroup* DxfFieldReader::find(int code) {
  if (present_[bitOf(code)])
    for (DxfGroup& g : *groups_)
      if (g.code == code && !g.taken) return &g;
  return nullptr;
}

// Markers are sought from section_ onwards, so two sections of the same name are handed out one
// after the other. The window starts behind the marker. After false, fields can still be read,
// from a window that is not limited to one section.
bool DxfFieldReader::subclass(const char* marker) {
  if (!hasSections_) return false;
  std::vector<DxfGroup>& all = *groups_;
  for (size_t i = section_; i < all.size(); ++i) {
    if (all[i].code != 100 || !all[i].is(marker)) continue;
    all[i].taken = true;
    size_t end = i + 1;
    while (end < all.size() && all[end].code != 100 && !startsEmbedded(all[end])) ++end;
    window_ = {i + 1, end, i + 1};
    section_ = i + 1;
    return true;
  }
  // Some programs leave markers out: any group that nobody took may belong here.
  window_ = {0, end_, section_};
  return false;
}

OdString DxfFieldReader::decode(std::string_view s) const {
  OdString text = odDecode(s.data(), qsizetype(s.size()), codePage);
  // Control characters are written as "^" and a letter.
  if (s.find('^') == s.npos) return text;
  // The search runs on decoded text, as a byte of a multi-byte character may equal "^". "^J" gives
  // 0x4A - 0x40, a line feed. The next search starts behind the replacement, so "^ J" ends as "^J"
  // and not as a line feed.
  for (int i = text.indexOf('^'); i >= 0 && i + 1 < text.size(); i = text.indexOf('^', i + 1)) {
    const ushort c = text[i + 1].unicode();
    if (c != ' ' && (c < '@' || c > '_')) continue;
    text.replace(i, 2, QChar(c == ' ' ? ushort('^') : ushort(c - '@')));
  }
  return text;
}

// Takes only the group directly behind, so that points stay paired: in 10, 20, 10, 20 each x gets
// its own y. x must point into groups_, as its index comes from its address.
const DxfGroup* DxfFieldReader::coordinate(const DxfGroup* x, int code) {
  const size_t behind = size_t(x - groups_->data()) + 1;
  if (behind >= window_.to || (*groups_)[behind].code != code || (*groups_)[behind].taken)
    return nullptr;
  (*groups_)[behind].taken = true;
  window_.at = behind + 1;
  return &(*groups_)[behind];
}

void DxfFieldReader::point(int code, OdGePoint3d& p) {
  const DxfGroup* x = take(code);
  if (!x) return;
  p.x = x->toReal();
  const DxfGroup* y = coordinate(x, code + 10);
  if (!y) y = take(code + 10);
  if (!y) return;
  p.y = y->toReal();
  const DxfGroup* z = coordinate(y, code + 20);
  if (!z && outer_.empty()) z = take(code + 20);
  if (z) p.z = z->toReal();
  // The height found below is left untaken, so that the entity's next points find it too.
  if (z || since(OdDb::kR13)) return;
  // The oldest files give one height for all points of an entity.
  if (const DxfGroup* elevation = find(38)) p.z = elevation->toReal();
}

void DxfFieldReader::point2d(int code, OdGePoint2d& p) {
  OdGePoint3d whole(p);
  point(code, whole);
  p = whole.convert2d();
}

void DxfFieldReader::normal(OdGeVector3d& v, int code) {
  // In whichever section it stands, and with or without its zeros.
  for (double* c : {&v.x, &v.y, &v.z}) {
    if (DxfGroup* g = find(code)) {
      *c = g->toReal();
      g->taken = true;
    }
    code += 10;
  }
  // Rounding is left alone, so that what is read and written stays the same.
  if (std::fabs(v.lengthSqrd() - 1) > 1e-12 && !v.normalizeSafe()) v = OdGeVector3d::kZAxis;
}

void DxfFieldReader::text(int code, OdString& s) {
  if (const DxfGroup* g = take(code)) s = decode(*g);
}

void DxfFieldReader::longText(int chunkCode, int code, OdString& s) {
  // A chunk may end within a character, and the last one may stand first.
  std::string all;
  // Taking the final piece first moves the window behind it, and the search for chunks then wraps
  // round to the first one. From 3 "ab", 3 "cd", 1 "ef" comes "abcdef"; with the 1 in front,
  // "efabcd".
  const DxfGroup* const last = take(code);
  const DxfGroup* chunk = take(chunkCode);
  const bool isFirst = last && chunk && last < chunk;
  if (isFirst) all += last->view();
  for (; chunk; chunk = take(chunkCode)) all += chunk->view();
  if (last && !isFirst) all += last->view();
  if (last || !all.empty()) s = decode(all);
}

void DxfFieldReader::bytes(int lengthCode, int code, OdBinaryData& data) {
  data.clear();
  const DxfGroup* length = lengthCode ? take(lengthCode) : nullptr;
  if (!length) {  // the lines themselves tell it
    while (const DxfGroup* g = take(code)) g->appendBytes(data);
    return;
  }
  // Behind a length group only the unbroken run of lines is read, so that two blocks with the same
  // code stay apart. The value of the length is not used.
  while (window_.at < window_.to && (*groups_)[window_.at].code == code) {
    (*groups_)[window_.at].appendBytes(data);
    (*groups_)[window_.at++].taken = true;
  }
}

// Works on a copy of the groups with a reader of its own, so the marks and window of this one stay
// as they are. The code page has to be handed on, or the texts would be decoded as UTF-8.
void DxfFieldReader::embedded(OdDbEntity& entity) {
  const auto mark = std::find_if(groups_->begin(), groups_->end(), startsEmbedded);
  if (mark == groups_->end()) return;
  std::vector<DxfGroup> within(mark + 1, groups_->end());
  DxfFieldReader reader(database_);
  reader.setVersion(version_);
  reader.codePage = codePage;
  reader.start(within);
  entity.fields(reader);
}

OdResBufPtr DxfFieldReader::value(size_t& at, size_t end) {
  std::vector<DxfGroup>& all = *groups_;
  DxfGroup& g = all[at++];
  g.taken = true;
  const OdResBuf::Type type = OdResBuf::typeOfCode(g.code);
  if (type == OdResBuf::kNone) return nullptr;
  OdResBufPtr item = odNew<OdResBuf>(g.code);
  switch (type) {
    case OdResBuf::kText:
      item->set(decode(g));
      break;
    case OdResBuf::kBool:
      item->set(g.toInteger() != 0);
      break;
    case OdResBuf::kInt8:
    case OdResBuf::kInt16:
    case OdResBuf::kInt32:
      item->set(int(g.toInteger()));
      break;
    case OdResBuf::kInt64:
      item->set(g.toInteger());
      break;
    case OdResBuf::kReal:
    case OdResBuf::kAngle:
      item->set(g.toReal());
      break;
    case OdResBuf::kHandle:
      item->set(database_->getOdDbObjectId(g.toHandle(), true));
      break;
    case OdResBuf::kBinary: {
      OdBinaryData data;
      g.appendBytes(data);
      item->set(data);
      break;
    }
    case OdResBuf::kPoint: {
      OdGePoint3d p{g.toReal(), 0, 0};
      for (double* c : {&p.y, &p.z}) {
        // y and z count only when they follow directly: 10, 20, 30 make one point, while 10, 40
        // gives (x, 0, 0) and leaves 40 for the next item.
        if (at >= end || all[at].code != g.code + (c == &p.y ? 10 : 20)) break;
        *c = all[at].toReal();
        all[at++].taken = true;
      }
      item->set(p);
      break;
    }
    case OdResBuf::kNone:
      break;
  }
  return item;
}

void DxfFieldReader::values(OdResBufPtr& chain) {
  OdResBufPtr last;
  chain = nullptr;
  for (size_t i = window_.at; i < window_.to;) {
    if ((*groups_)[i].taken) {
      ++i;
      continue;
    }
    const OdResBufPtr item = value(i, window_.to);
    if (!item) continue;
    last = last ? last->setNext(item) : chain = item;
  }
}

// An index of -7 counts as 7. The true colour is read second because it has to replace the index.
void DxfFieldReader::color(int code, OdCmColor& c) {
  if (const DxfGroup* g = take(code))
    if (const int64_t index = std::abs(g->toInteger()); index <= 256)
      c = OdCmColor::index(int(index));
  trueColor(code, c);
}

void DxfFieldReader::trueColor(int code, OdCmColor& c) {
  // 62 has 420 and 430 beside it, 63 has 421 and 431.
  if (const DxfGroup* g = take(code + 358))
    c = OdCmColor::fromValue(uint32_t(OdCmColor::kByColor) << 24 |
                             (uint32_t(g->toInteger()) & 0xFFFFFF));
  if (const DxfGroup* g = take(code + 368)) c.setName(decode(*g));
}

void DxfFieldReader::rawColor(int code, OdCmColor& c) {
  if (const DxfGroup* g = take(code)) c = OdCmColor::fromValue(uint32_t(g->toInteger()));
}

void DxfFieldReader::indexColor(int code, OdCmColor& c) {
  if (const DxfGroup* g = take(code)) c = OdCmColor::index(int(g->toInteger()));
}

void DxfFieldReader::ref(int code, OdDbObjectId& id, Ref) {
  if (const DxfGroup* g = take(code)) id = database_->getOdDbObjectId(g->toHandle(), true);
}

// Each spelling is looked up once per table and remembered across objects. The key is a view of
// the group's own bytes, so that text must stay in memory as long as names_ is used.
OdDbObjectId DxfFieldReader::recordOf(const DxfGroup& name, Table table) {
  const auto [at, isNew] = names_[table].try_emplace(name.view());
  if (isNew) {
    const OdString text = decode(name.word());
    if (!text.isEmpty()) at->second = database_->recordNamed(table, text);
  }
  return at->second;
}

void DxfFieldReader::record(int code, OdDbObjectId& id, Table table, const char*) {
  if (const DxfGroup* g = take(code)) id = recordOf(*g, table);
}

void DxfFieldReader::number(int code, Real kind, double& v, const double*) {
  if (const DxfGroup* g = take(code)) v = kind == kAngle ? g->toReal() * (kPi / 180) : g->toReal();
}

void DxfFieldReader::wholeNumber(int code, Int, int64_t& v, const int64_t*) {
  if (const DxfGroup* g = take(code)) v = g->toInteger();
}

void DxfFieldReader::beginList(int countCode, int64_t& n) {
  const DxfGroup* g = countCode ? take(countCode) : nullptr;
  n = g ? std::max<int64_t>(0, g->toInteger()) : kAnyCount;
}

// The empty window, with from equal to to, tells nextItem() that no item has been found yet.
void DxfFieldReader::enterList() {
  outer_.push_back(window_);
  window_.to = window_.from = window_.at;
}

bool DxfFieldReader::nextItem(int leadCode) {
  // An item reaches to the next group with its lead code, at most to the end of what encloses the
  // list.
  const size_t end = outer_.back().to;
  const std::vector<DxfGroup>& all = *groups_;
  auto find = [&](size_t from) {
    while (from < end && (all[from].code != leadCode || all[from].taken)) ++from;
    return from;
  };
  size_t lead = find(window_.to);
  // A list may stand before the fields that were read before it.
  if (lead == end && window_.from == window_.to) lead = find(outer_.back().from);
  if (lead == end) return false;
  // Behind the loops of a hatch (92) stands its style (75), and then other points.
  const int stopCode = leadCode == 92 ? 75 : leadCode;
  size_t to = lead + 1;
  while (to < end && all[to].code != leadCode && all[to].code != stopCode) ++to;
  // The lead group stays inside, so that a field can take it. With lead code 10 and 10, 20, 10, 20
  // at 3 to 6, the windows are 3 to 5 and 5 to 7, ends excluded, and the third call returns false.
  window_ = {lead, to, lead};
  return true;
}

// Reading goes on behind the last group taken in the list, but not backwards when the list stood
// before fields already read.
void DxfFieldReader::leaveList() {
  const size_t at = window_.at;
  window_ = outer_.back();
  outer_.pop_back();
  window_.at = std::max(window_.at, at);
}

// Searches only forward from at. On false nothing has been pushed, so close() may follow only a
// true result. Without a closing group the run reaches to the window's end.
bool DxfFieldReader::open(int code, const char* name, int closeCode) {
  std::vector<DxfGroup>& all = *groups_;
  size_t at = window_.at;
  while (at < window_.to && (all[at].code != code || all[at].taken || !all[at].is(name))) ++at;
  if (at == window_.to) return false;
  size_t end = at + 1;
  while (end < window_.to && all[end].code != closeCode) ++end;
  all[at].taken = true;
  outer_.push_back(window_);
  window_ = {at + 1, end, at + 1};
  return true;
}

// The inner window ended on the closing group, so it can be marked without looking at its code.
void DxfFieldReader::close(int) {
  const size_t end = window_.to;
  window_ = outer_.back();
  outer_.pop_back();
  if (end < window_.to) (*groups_)[end].taken = true;
  window_.at = std::min(end + 1, window_.to);
}
