/*
 * Opens a DWF or DWFx package and turns its manifest into sections. DWFPackageReader opens the
 * archive on first use and maps folded part names to entries; has, open and the manifest search go
 * through that map. manifestSections yields sections with what the manifest tells, or sections
 * guessed from folder names where there is none. readDescriptor then completes a section through
 * the same reader, and its lookups search whatever resources it holds by then. Damage that can be
 * worked around is kept as text, the rest raises DWFException.
 */
#include "kit/dwf/DWFPackage.h"

#include <zip.h>

#include <QHash>
#include <QXmlStreamReader>
#include <algorithm>
#include <cmath>
#include <cstring>

#include "kit/dwf/DWFRecovery.h"
#include "kit/runtime/OdLimits.h"

namespace {

// Packages name their parts with either separator, and not always as the archive does. A query
// ("page?name") points into a part and is no part of its name.
OdString partKey(const OdString& href) {
  // The query is cut before the decoding, so a "%3F" in a name stays part of it.
  OdString path =
      OdString::fromUtf8(QByteArray::fromPercentEncoding(href.section('?', 0, 0).toUtf8()));
  // Separators come first, so that ".\" is cut like "./": ".\Sec\A.W2D" becomes "sec/a.w2d".
  path.replace('\\', '/');
  while (path.startsWith("./")) path.remove(0, 2);
  while (path.startsWith('/')) path.remove(0, 1);
  return path.toCaseFolded();
}

template <size_t N>
std::array<double, N> numbers(const QStringRef& text) {
  // What is missing, unreadable or not finite stays 0 without shifting the others: "1 x 3" gives
  // 1, 0, 3. Surplus numbers are ignored.
  std::array<double, N> values{};
  const auto parts = text.split(' ', Qt::SkipEmptyParts);
  for (size_t i = 0; i < N && int(i) < parts.size(); ++i) {
    const double v = parts[int(i)].toDouble();
    if (std::isfinite(v)) values[i] = v;
  }
  return values;
}

// Attributes come with and without the prefix of their namespace.
struct Attributes {
  // The copy has to live as long as the refs handed out, since they point into its strings.
  explicit Attributes(const QXmlStreamReader& xml) : all(xml.attributes()) {}
  QStringRef ref(const char* name) const {
    // name() is the local name, without prefix. An absent attribute gives a null ref, which reads
    // as empty text or as 0.
    for (const QXmlStreamAttribute& a : all)
      if (a.name() == QLatin1String(name)) return a.value();
    return {};
  }
  OdString operator()(const char* name) const { return ref(name).toString(); }
  const QXmlStreamAttributes all;
};

DWFResource readResource(const QStringRef& element, const Attributes& a) {
  DWFResource r;
  if (element == QLatin1String("GraphicResource"))
    r.kind = DWFResource::kGraphic;
  else if (element == QLatin1String("ImageResource"))
    r.kind = DWFResource::kImage;
  else if (element == QLatin1String("FontResource"))
    r.kind = DWFResource::kFont;
  r.role = a("role");
  r.mime = a("mime");
  r.href = a("href");
  r.objectId = a("objectId");
  r.logfontName = a("logfontName");
  r.transform = numbers<16>(a.ref("transform"));
  r.extents = numbers<4>(a.ref("extents"));
  return r;
}

// Matches by ending, so resources of other types get into the list too, as kPlain.
bool isResource(const QStringRef& element) { return element.endsWith(QLatin1String("Resource")); }

DWFProperty readProperty(const Attributes& a) { return {a("name"), a("category"), a("value")}; }

uint32_t readColor(const QStringRef& text) {
  const auto rgb = numbers<3>(text);
  uint32_t color = 0;
  // The first number ends up highest: "255 128 0" grows from 0xFF over 0xFF80 to 0xFF8000.
  // Clamping keeps a number from spilling into its neighbour's byte.
  for (double c : rgb) color = color << 8 | uint32_t(std::clamp(c, 0.0, 255.0));
  return color;
}

// To be called behind the reading loop: atEnd() is true after an error as well, so the loop alone
// can't tell a broken document from a finished one.
void checkXml(const QXmlStreamReader& xml, const OdString& part) {
  if (xml.hasError())
    throw DWFException(
        DWFException::kUnexpected,
        odFormat("%ls, line %lld: %ls", qUtf16Printable(part),
                 static_cast<long long>(xml.lineNumber()), qUtf16Printable(xml.errorString())));
}

}  // namespace

DWFPackageInfo DWFPackageInfo::of(const std::array<uint8_t, 12>& head) {
  DWFPackageInfo info;
  if (!std::memcmp(head.data(), "PK\3\4", 4)) {
    info.kind = kZip;
    info.type = "zip";
    return info;
  }
  const bool dwf = !std::memcmp(head.data(), "(DWF V", 6),
             w2d = !std::memcmp(head.data(), "(W2D V", 6);
  const auto digit = [&](int i) { return head[i] >= '0' && head[i] <= '9'; };
  // All positions are checked before any digit is used; a head that fails keeps kUnknown, version
  // 0 and an empty type.
  if ((!dwf && !w2d) || !digit(6) || !digit(7) || head[8] != '.' || !digit(9) || !digit(10) ||
      head[11] != ')')
    return info;
  // "06.00" gives 0 + 600 + 0 + 0 = 600, and "00.55" gives 55. A W2D head below 600 gets its
  // version and type but stays kUnknown.
  info.version =
      (head[6] - '0') * 1000 + (head[7] - '0') * 100 + (head[9] - '0') * 10 + head[10] - '0';
  info.type = dwf ? "dwf" : "w2d";
  if (info.version >= 600)
    info.kind = dwf ? kPackage : kW2dStream;
  else if (dwf)
    info.kind = kOldStream;
  return info;
}

// The archive reads straight from the reader's file_, which therefore must not change while it is
// open. file_ is declared ahead of archive_ and so outlives it on destruction.
struct DWFPackageReader::Archive {
  zip_t* zip = nullptr;
  QHash<OdString, zip_uint64_t> parts;
  ~Archive() {
    // Closes without writing anything back.
    if (zip) zip_discard(zip);
  }
};

DWFPackageReader::DWFPackageReader(std::vector<uint8_t> file, const OdString& password)
    : file_(std::move(file)), password_(password.toUtf8()) {}
DWFPackageReader::~DWFPackageReader() = default;

DWFPackageReader::Archive& DWFPackageReader::archive() {
  if (archive_) return *archive_;
  auto archive = std::make_unique<Archive>();
  zip_error_t error;
  zip_error_init(&error);
  // Does nothing once an archive is open, so the attempts can simply follow each other, nor when
  // the file ends before start. A successful open takes over the source; after a failed one it is
  // still ours to free.
  const auto openFrom = [&](size_t start) {
    if (archive->zip || file_.size() <= start) return;
    zip_source_t* source =
        zip_source_buffer_create(file_.data() + start, file_.size() - start, 0, &error);
    if (!source) throw OdError(eOutOfMemory);
    archive->zip = zip_open_from_source(source, ZIP_RDONLY, &error);
    if (!archive->zip) zip_source_free(source);
  };
  // Some writers count the archive's offsets from the file's start, some from behind the 12 bytes.
  openFrom(0);
  openFrom(12);
  // Taken before the attempt on the rebuilt file, which would overwrite the error.
  const OdString reason = zip_error_strerror(&error);
  if (!archive->zip) {
    damage_ = "the package is damaged: " + reason;
    // The new directory counts offsets from the file's start, so only that one is tried. Without
    // any parts file_ comes back empty, openFrom skips it and the exception below follows.
    file_ = dwfWithNewDirectory(std::move(file_));
    openFrom(0);
  }
  zip_error_fini(&error);
  if (!archive->zip) throw DWFException(DWFException::kIO, damage_);
  if (!password_.isEmpty()) zip_set_default_password(archive->zip, password_.constData());
  const zip_int64_t count = zip_get_num_entries(archive->zip, 0);
  for (zip_int64_t i = 0; i < count; ++i)
    if (const char* name = zip_get_name(archive->zip, zip_uint64_t(i), 0)) {
      // Of entries whose names fold to the same key, the first one counts.
      const OdString key = partKey(OdString::fromUtf8(name));
      if (!archive->parts.contains(key)) archive->parts.insert(key, zip_uint64_t(i));
    }
  archive_ = std::move(archive);
  return *archive_;
}

bool DWFPackageReader::has(const OdString& href) { return archive().parts.contains(partKey(href)); }

// Unpacks the whole part into memory. Damage met while unpacking isn't raised here: the stream
// gets the bytes before it along with the reason, and raises when read past them.
DWFInputStreamPtr DWFPackageReader::open(const OdString& href) {
  Archive& a = archive();
  const auto found = a.parts.constFind(partKey(href));
  if (found == a.parts.constEnd())
    throw DWFException(DWFException::kIO, "the package has no part " + href);
  zip_stat_t stat;
  zip_stat_init(&stat);
  zip_stat_index(a.zip, *found, 0, &stat);
  const bool encrypted =
      (stat.valid & ZIP_STAT_ENCRYPTION_METHOD) && stat.encryption_method != ZIP_EM_NONE;
  // A wrong password is noticed at once or, now and then, only by what the part unpacks to.
  const auto damage = [&](const OdString& reason) {
    // Raises instead of returning, so for an encrypted part the caller's own exception or stream
    // is never made.
    if (encrypted)
      throw DWFException(DWFException::kInvalidPassword, "the package asks for another password");
    return href + " can't be unpacked: " + reason;
  };
  const auto checkSize = [&](uint64_t size) {
    if (size > OdLimits::kDwfUnpacked)
      throw DWFException(DWFException::kIO, href + " unpacks to more than a drawing holds");
  };
  // A stated size that is too large is refused before unpacking; the check in the loop holds where
  // the size is absent or understated.
  if (stat.valid & ZIP_STAT_SIZE) checkSize(stat.size);
  const std::unique_ptr<zip_file_t, int (*)(zip_file_t*)> part(zip_fopen_index(a.zip, *found, 0),
                                                               zip_fclose);
  if (!part) throw DWFException(DWFException::kIO, damage(zip_strerror(a.zip)));
  constexpr uint64_t kPiece = 4096;  // the one that damage lies in is lost
  std::vector<uint8_t> bytes;
  for (uint64_t size = 0;;) {
    // Room for one more piece past what was read; both ways out trim it again.
    bytes.resize(size + kPiece);
    const zip_int64_t n = zip_fread(part.get(), bytes.data() + size, kPiece);
    if (n < 0) {
      bytes.resize(size);
      return std::make_unique<DWFBufferInputStream>(std::move(bytes),
                                                    damage(zip_file_strerror(part.get())));
    }
    size += uint64_t(n);
    checkSize(size);
    if (n == 0) {
      bytes.resize(size);
      return std::make_unique<DWFBufferInputStream>(std::move(bytes));
    }
  }
}

// A DWF package has it at the top, a DWFx package in the folder of its document.
OdString DWFPackageReader::findManifest() {
  // Top-level name first. The map has no fixed order, so among several others the smallest path is
  // taken to get the same one every time.
  if (has("manifest.xml")) return "manifest.xml";
  OdString best;
  for (auto i = archive().parts.constBegin(); i != archive().parts.constEnd(); ++i)
    if (i.key().endsWith("/manifest.xml") && (best.isEmpty() || i.key() < best)) best = i.key();
  return best;
}

// What can be told without a manifest: folders are named by the type of their section, as in
// "com.autodesk.dwf.ePlot_1".
std::vector<DWFSection> DWFPackageReader::sectionsByFolder() {
  // Goes by the archive's entries and not by the map, because their order decides the order and
  // the titles of the sections.
  std::vector<DWFSection> sections;
  const zip_int64_t count = zip_get_num_entries(archive().zip, 0);
  for (zip_int64_t i = 0; i < count; ++i) {
    const char* name = zip_get_name(archive().zip, zip_uint64_t(i), 0);
    const OdString path = OdString::fromUtf8(name ? name : "").replace('\\', '/');
    // The folder right above the file; empty for a file at the top.
    const OdString folder = path.section('/', -2, -2);
    for (const char* type : {kDwfPlotSection, kDwfModelSection}) {
      if (!folder.startsWith(OdString(type) + '_', Qt::CaseInsensitive)) continue;
      // Entries share a section as long as they follow one another in the same folder.
      if (sections.empty() || sections.back().name != folder) {
        DWFSection s;
        s.type = type;
        s.name = folder;
        s.title = OdString("Sheet %1").arg(sections.size() + 1);
        // What precedes the section's folder: "x/com.autodesk.dwf.ePlot_1/a.w2d" gives "x/", and
        // without the "x/" it is empty.
        s.folder_ = path.section('/', 0, -3, QString::SectionIncludeTrailingSep);
        sections.push_back(std::move(s));
      }
      DWFResource r;
      r.kind = DWFResource::kGraphic;
      r.href = path;
      if (path.endsWith(".w2d", Qt::CaseInsensitive)) r.role = "2d streaming graphics";
      if (path.endsWith(".w3d", Qt::CaseInsensitive)) r.role = "3d streaming graphics";
      if (!r.role.isEmpty()) sections.back().resources.push_back(std::move(r));
    }
  }
  return sections;
}

std::vector<DWFSection> DWFPackageReader::manifestSections() {
  std::vector<DWFSection> sections;
  const OdString path = findManifest();
  if (path.isEmpty()) {
    sections = sectionsByFolder();
    const OdString what = "the package has no manifest";
    if (sections.empty()) throw DWFException(DWFException::kUnexpected, what);
    // A reason noted when the archive was opened goes before this one.
    if (damage_.isEmpty()) damage_ = what;
    return sections;
  }
  // "dwf/manifest.xml" gives "dwf/"; at the top lastIndexOf is -1 and the folder empty.
  const OdString folder = path.left(path.lastIndexOf('/') + 1);
  const std::vector<uint8_t> text = dwfReadAll(*open(path));
  // Shares the bytes of text without a copy, so text has to outlive xml.
  QXmlStreamReader xml(
      QByteArray::fromRawData(reinterpret_cast<const char*>(text.data()), int(text.size())));
  // Keeps resources and properties that stand outside of sections from being added to one.
  bool inSection = false;
  while (!xml.atEnd()) {
    const auto token = xml.readNext();
    const bool isSection = xml.name() == QLatin1String("Section");
    if (token == QXmlStreamReader::EndElement && isSection) inSection = false;
    if (token != QXmlStreamReader::StartElement) continue;
    const Attributes a(xml);
    if (isSection) {
      inSection = true;
      DWFSection s;
      s.type = a("type");
      s.name = a("name");
      s.title = a("title");
      s.folder_ = folder;
      sections.push_back(std::move(s));
    } else if (inSection && isResource(xml.name())) {
      sections.back().resources.push_back(readResource(xml.name(), a));
    } else if (inSection && xml.name() == QLatin1String("Property")) {
      sections.back().properties_.push_back(readProperty(a));
    }
  }
  checkXml(xml, path);
  return sections;
}

void DWFSection::readDescriptor(DWFPackageReader& reader) {
  OdString path;
  // With several descriptors the last one counts. The path is copied, as resources is replaced
  // further down.
  for (const DWFResource* r : resourcesByRole("descriptor")) path = r->href;
  // The path as given goes first, then each guess, until one exists. If none does, open raises for
  // the path as it was.
  for (const OdString& guess : {folder_ + path, folder_ + name + "/descriptor.xml",
                                folder_ + "sections/" + name + "/descriptor.xml"})
    if ((path.isEmpty() || !reader.has(path)) && reader.has(guess)) path = guess;
  const std::vector<uint8_t> text = dwfReadAll(*reader.open(path));
  const OdString folder = path.left(std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);

  QXmlStreamReader xml(
      QByteArray::fromRawData(reinterpret_cast<const char*>(text.data()), int(text.size())));
  // Collected apart, so the manifest's resources stay where the descriptor lists none.
  std::vector<DWFResource> described;
  while (!xml.atEnd()) {
    if (xml.readNext() != QXmlStreamReader::StartElement) continue;
    const Attributes a(xml);
    if (xml.name() == QLatin1String("Property")) {
      properties_.push_back(readProperty(a));
    } else if (xml.name() == QLatin1String("Paper")) {
      const double width = a.ref("width").toDouble(), height = a.ref("height").toDouble();
      if (width > 0 && height > 0 && std::isfinite(width) && std::isfinite(height)) {
        paper_.width = width;
        paper_.height = height;
        paper_.units =
            a.ref("units") == QLatin1String("mm") ? DWFPaper::kMillimeters : DWFPaper::kInches;
      }
      if (!a.ref("color").isEmpty()) paper_.color = readColor(a.ref("color"));
    } else if (xml.name() == QLatin1String("Units")) {
      units_ = a("type");
    } else if (isResource(xml.name())) {
      DWFResource r = readResource(xml.name(), a);
      // The reference is tried as it stands first, then from the descriptor's folder.
      if (!reader.has(r.href) && reader.has(folder + r.href)) r.href = folder + r.href;
      described.push_back(std::move(r));
    } else if (xml.name() == QLatin1String("Relationship") && !described.empty()) {
      // Belongs to the resource read last; one ahead of all resources is passed over.
      described.back().relationships.push_back({a("type"), a("objectId")});
    }
  }
  if (!described.empty()) resources = std::move(described);
  // Comes last, so what was read before an error stays in the section even though this raises.
  checkXml(xml, path);
}

bool DWFResource::isPage() const {
  return mime.contains("fixedpage") ||
         href.section('?', 0, 0).endsWith(".fpage", Qt::CaseInsensitive);
}

const DWFProperty* DWFSection::property(const OdString& name, const OdString& category) const {
  // Properties of the manifest stand before those of the descriptor and win over them.
  for (const DWFProperty& p : properties_)
    if (p.name == name && p.category == category) return &p;
  return nullptr;
}

// The pointers lead into resources and are void once it changes, as in readDescriptor.
std::vector<const DWFResource*> DWFSection::resourcesByRole(const OdString& role) const {
  std::vector<const DWFResource*> found;
  for (const DWFResource& r : resources)
    if (r.role == role) found.push_back(&r);
  return found;
}

const DWFResource* DWFSection::resourceById(const OdString& objectId) const {
  for (const DWFResource& r : resources)
    if (r.objectId == objectId) return &r;
  return nullptr;
}

const DWFResource* DWFSection::resourceByHref(const OdString& href) const {
  for (const DWFResource& r : resources)
    if (partKey(r.href) == partKey(href)) return &r;
  return nullptr;
}
