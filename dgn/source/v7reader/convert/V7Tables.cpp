// What belongs to the whole design: units, levels, views, colours and line styles.
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/v7reader/convert/Converters.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "dgn/source/v7reader/records/CIsffTables.h"

// Looks the master unit up by name, without regard to case or blanks round it. Numerator over
// denominator is the number of units in a metre: a foot is 10000/3048, about 3.2808. An unknown
// name gets the default description.
OdDgModelUnitDescription convertV7Unit(const IsffWorkingUnits& units) {
  static const OdDgModelUnitDescription kUnits[] = {
      {1, 2, 1, 1000, "km"},       {1, 2, 1, 1, "m"},          {1, 2, 10, 1, "dm"},
      {1, 2, 100, 1, "cm"},        {1, 2, 1000, 1, "mm"},      {1, 2, 1e6, 1, "um"},
      {1, 1, 1e4, 16093440, "mi"}, {1, 1, 1e4, 9144, "yd"},    {1, 1, 1e4, 3048, "ft"},
      {1, 1, 1e4, 254, "in"},      {1, 1, 39370, 12000, "sf"}, {1, 1, 1e10, 254, "ui"}};
  const auto named = [](const OdString& name) {
    return std::find_if(std::begin(kUnits), std::end(kUnits),
                        [&](const OdDgModelUnitDescription& u) { return u.label == name; });
  };
  // Only the name used for the search is changed; the label below keeps the spelling of the
  // design.
  auto unit = named(units.masterUnitName.trimmed().toLower());
  // Whatever has twelve parts is taken for feet.
  if (unit == std::end(kUnits) && units.subunitsPerMasterUnit == 12) unit = named("ft");
  OdDgModelUnitDescription u = unit == std::end(kUnits) ? OdDgModelUnitDescription() : *unit;
  u.label = units.masterUnitName.isEmpty() ? OdString("mu") : units.masterUnitName;
  return u;
}

// Replaces counts of zero, so that a design which gives neither has 10 * 1000 = 10000 positions to
// the master unit. The argument is a copy, and the header itself isn't changed.
IsffWorkingUnits withDefaultCounts(IsffWorkingUnits units) {
  if (!units.subunitsPerMasterUnit) units.subunitsPerMasterUnit = 10;
  if (!units.uorsPerSubunit) units.uorsPerSubunit = 1000;
  return units;
}

namespace {

// --- units

void convertUnits(const CIsffSettings& header, OdDgModel& model) {
  const IsffWorkingUnits units = withDefaultCounts(header.getWorkingUnits());
  // Taken as doubles so that their product can't overflow an integer.
  const double subunits = units.subunitsPerMasterUnit, uors = units.uorsPerSubunit;
  OdDgModelUnitDescription unit = convertV7Unit(units);
  // The storage unit must be set before the numerator is changed below, because the same
  // description is turned into the subunit. With feet of 12 subunits and 1000 positions it gets
  // 12000 to the foot.
  model.setStorageUnit(
      {unit.base, unit.system, unit.numerator, unit.denominator, double(uors * subunits)});
  model.setMasterUnit(unit);
  // More subunits fit in a metre than master units: feet with 12 subunits give 120000/3048, about
  // 39.37.
  unit.numerator *= subunits;
  unit.label = units.subunitName.isEmpty() ? OdString("su") : units.subunitName;
  model.setSubUnit(unit);
}

// The header has two points in master units; a count that isn't given is none.
void convertV7DesignHeader(const CIsffSettings& header, OdDgDatabase& database) {
  // Takes the counts as they are, without the defaults that convertUnits uses.
  const IsffWorkingUnits units = header.getWorkingUnits();
  const double subunits = units.subunitsPerMasterUnit, uors = units.uorsPerSubunit;
  // If one count is zero the sum is simply the other: 12 and 1000 give 12000, 0 and 1000 give
  // 1000. With both zero the factor is 0 and both points fall on the origin.
  const double factor = subunits != 0 && uors != 0 ? subunits * uors : subunits + uors;
  const IsffDesignSettings settings = header.getDesignSettings();
  const auto to = database.openDesignFileHeader(kOdDgForWrite);
  to->setDesignPoint1(OdGePoint3d() + settings.pointA.asVector() * factor);
  to->setDesignPoint2(OdGePoint3d() + settings.pointB.asVector() * factor);
}

// --- levels

void convertLevels(Dgn7Converter& converter) {
  const CIsffRecordsList& design = *converter.design();
  // Either record may be missing. Without the names each level is called by its number, and
  // without the symbology no override is set from the design.
  auto* const named = dynamic_cast<CIsffNamedLevel*>(
      design.findRecord(OdDgType::kApplicationData, IsffLevel::kNamedLevels));
  const auto* const symbology = dynamic_cast<CIsffLevelSymbology*>(
      design.findRecord(IsffType::kLevelSymbology, IsffLevel::kAny));
  const auto table = converter.database().getLevelTable(kOdDgForWrite);
  for (uint32_t n = 1; n <= kIsffLevels; ++n) {
    const auto level = OdDgLevelTableRecord::createObject();
    const NamedLevelEntry* const entry = named ? named->find(int(n)) : nullptr;
    OdString name = entry ? entry->name.trimmed() : OdString();
    if (name.isEmpty()) name = odFormat("Level %d", int(n));
    OdString unique = name;
    // Names may repeat in the design but not in the table. Three levels called "Walls" become
    // "Walls", "Walls-0" and "Walls-1". Default names are checked too, as another level may
    // already be called "Level 7".
    for (int k = 0; !table->getAt(unique).isNull(); ++k)
      unique = odFormat("%ls-%d", qUtf16Printable(name), k);
    level->setName(unique);
    if (entry) level->setDescription(entry->comment.trimmed());
    level->setEntryId(n);  // by which the elements name it
    level->setLevelNumber(n);
    if (symbology) {
      setOverrideSymbology(*level, symbology->getSymbology(int(n)));
      level->setUseOverrideColorFlag(symbology->getUseOverrideColor());
      level->setUseOverrideLineStyleFlag(symbology->getUseOverrideStyle());
      level->setUseOverrideLineWeightFlag(symbology->getUseOverrideWeight());
    }
    // The qualified call goes to the add of the base class, past one that the level table may have
    // of its own.
    table->OdDgTable::add(level);  // the views' masks are set below
  }
  // Done after the loop, which may have set these flags from the design's symbology. The default
  // level always shows its own look.
  if (const auto level =
          table->getRecordIdByEntryId(kDgDefaultLevel).open<OdDgLevelTableRecord>(kOdDgForWrite)) {
    level->setUseOverrideColorFlag(true);
    level->setUseOverrideLineStyleFlag(true);
    level->setUseOverrideLineWeightFlag(true);
  }
}

// --- views

// Both formats keep a view's place and its flags in the same way.
void convertView(const CIsffViewInfo& info, const TcbViewCamera* camera, OdDgView& view) {
  constexpr uint32_t kSharedFlags = 0x76F9, kIsOpen = 0x80, kShowFills = 0x10000;
  const OdGeMatrix3d& rotation = info.getRotation();
  // A rotation that can't be inverted is replaced by the identity, which gives a view from the
  // top.
  view.setStoredRotation(rotation.isSingular(kGeTol) ? OdGeMatrix3d() : rotation);
  view.setOrigin(info.getOrigin());
  view.setDelta(info.getDelta().asVector());
  // Only the shared bits come from the design and the view keeps its others. Fills are switched
  // off here and come back on only if the camera record says so.
  view.setFlags1((view.getFlags1() & ~(kSharedFlags | kShowFills)) |
                 (info.getFlags() & kSharedFlags));
  view.setVisibleFlag(info.getFlags() & kIsOpen);
  // Clipping is switched off whatever the view had before, since nothing is read here to place the
  // planes.
  view.setUseFrontClippingFlag(false);
  view.setUseBackClippingFlag(false);
  view.setUseClipVolumeFlag(false);
  if (!camera) return;
  // Comes before the test for a camera, because the flag also counts for views that have none.
  view.setShowFillsFlag(camera->flags & camera->kShowFills);
  // Without a focal length there is nothing to be seen through the camera.
  if (!(camera->flags & camera->kHasCamera) || !(camera->focalLength > 0)) return;
  view.setCameraPosition(camera->position);
  view.setFocalLength(camera->focalLength);
  // An angle of about zero counts as not given, and the view keeps the one it has.
  if (std::fabs(camera->lensAngle) > kGeTol) view.setLensAngle(camera->lensAngle);
  view.setUseCameraFlag(true);
}

// Uses the first mask among the view's components and adds one only if there is none, so a view
// doesn't end up with two. Level 1 is the lowest bit.
void convertLevelMask(uint64_t levels, OdDgView& view) {
  OdSmartPtr<OdDgLevelMask> mask;
  view.components()->forEach(kOdDgForWrite, [&mask](OdDgElement& e) {
    if (!mask && e.isKindOf(OdDgLevelMask::rxClass())) mask = static_cast<OdDgLevelMask*>(&e);
  });
  if (!mask) {
    mask = OdDgLevelMask::createObject();
    view.components()->append(mask);
  }
  for (uint32_t n = 1; n <= kIsffLevels; ++n) mask->setLevelIsVisible(n, levels >> (n - 1) & 1);
}

void convertV7Views(Dgn7Converter& converter, const OdDgModel& model) {
  const CIsffRecordsList& design = *converter.design();
  CIsffSettings& header = *design.getDesignHeader();
  const CIsffMicroStationTCB* const cameras = design.getMicroStationTCB();
  const auto* const windows = dynamic_cast<CIsffMicroStationViews*>(
      design.findRecord(OdDgType::kApplicationData, IsffLevel::kViewWindows));

  OdDgViewGroupPtr group;
  // Takes the first view group of the model; it must exist already, since this function fills its
  // views and makes none.
  converter.database().forEachNonModelElement<OdDgViewGroup>(kOdDgForWrite, [&](OdDgViewGroup& g) {
    if (!group && g.getModelNumber() == model.getEntryId()) group = &g;
  });
  if (!group) throw OdError(eKeyNotFound);
  group->setName("Default view group");
  group->setStringLinkage(2, "Created by Dgn7 converter");
  int i = 0;
  group->forEachView(kOdDgForWrite, [&](OdDgView& view) {
    // Views beyond the count of the header are left as they are. The test also keeps the index
    // within the header's views.
    if (i >= header.getViewCount()) return;
    const CIsffViewInfo& info = header.getViewInfo(i);
    convertView(info, cameras ? &cameras->getData().cameras[size_t(i)] : nullptr, view);
    if (windows) {
      const auto r = windows->getViewRect(i);
      // A rectangle without width or height is no window, and the view keeps its own. The second
      // and fourth values change places on the way.
      if (r[0] != r[2] && r[1] != r[3]) view.setWindowRectangle({r[0], r[3], r[2], r[1]});
    }
    convertLevelMask(info.getLevelMask(), view);
    ++i;
  });
}

// --- colours

void convertColors(Dgn7Converter& converter) {
  const CIsffColorMap* const map = converter.design()->getColorMapInterface();
  if (!map) return;
  OdDgPalette palette;
  for (size_t i = 0; i < palette.size(); ++i) {
    // The map starts with the background, which the palette has at its end: entry 0 takes colour
    // 1, and the last entry wraps round to colour 0.
    const auto& c = map->getColorTable()[(i + 1) % palette.size()];  // the first is the background
    palette[i] = uint32_t(c.r | c.g << 8 | c.b << 16);
  }
  converter.database().getTable<OdDgColorTable>(kOdDgForWrite)->setPalette(palette);
}

// --- line styles

// The design has only their names; the definitions lie in the resource files of the host.
void convertV7LineStyleNames(Dgn7Converter& converter) {
  const auto table = converter.database().getLineStyleTable(kOdDgForWrite);
  for (const auto& record : *converter.design()) {
    const auto* const names = dynamic_cast<const CIsffCustLineStyleDef*>(record.get());
    for (int i = 0; names && i < names->getStyleCount(); ++i) {
      const CustLineStyleEntry& entry = names->getStyle(i);
      if (entry.name.isEmpty()) continue;
      // A guard for each name keeps one entry apart from the next.
      converter.guard("line style(|s)", [&] {
        // Looked up by name first, so a style that is there already, or a name listed twice,
        // shares one entry, while each number still gets its mapping.
        auto style = table->getAt(entry.name).open<OdDgLineStyleTableRecord>();
        if (!style) {
          style = OdDgLineStyleTableRecord::createObject();
          style->setName(entry.name);
          table->add(style);
        }
        // The entry id is read only once the style is in the table. Linkages name a style by the
        // number of the design, and this mapping leads from it to the entry and tells whether
        // there is a definition.
        converter.addLineStyleMapping(entry.number,
                                      {style->getEntryId(), bool(style->findDefinition())});
      });
    }
  }
}

}  // namespace

// Sets the values only. Whether they are used is up to flags that the callers set, for the
// design's own levels and for those of attached designs.
void setOverrideSymbology(OdDgLevelTableRecord& level, uint16_t word) {
  const IsffSymbology look(word);
  level.setOverrideColorIndex(look.color);
  level.setOverrideLineStyleEntryId(look.style);
  level.setOverrideLineWeight(look.weight);
}

// Fills the model and the tables in an order that counts: levels must be there before the views
// get their masks. The line style mapping is ready when this returns, for the elements whose
// attributes look styles up by number. The design must have a header, which is used without a
// test.
void convertDesignSettings(Dgn7Converter& converter, OdDgModel& model) {
  const CIsffSettings& header = *converter.design()->getDesignHeader();
  model.setName("Default");
  model.setType(2);
  model.setBRepScaleBase(0);
  convertUnits(header, model);
  convertV7DesignHeader(header, converter.database());
  converter.database().setWorkingUnitKindForAllModels(kUors);
  model.setGlobalOrigin(header.getGlobalOrigin());
  convertColors(converter);
  convertLevels(converter);
  convertV7Views(converter, model);  // which of the levels they show comes last
  convertV7TagSets(converter);
  convertV7LineStyleNames(converter);
}
