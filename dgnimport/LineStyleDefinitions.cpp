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
  const auto* component = definition->component.get<OdDbLSComponent>();
  if (!component) return;
  definition->guid = component->guid;
  linetype.createExtensionDictionary().get<OdDbDictionary>()->setAt(OdDbLSObject::kDefinitionKey,
                                                                    definition);
}

void OdDgnLineStyleConverter::attachInternal(int code, OdDbLinetypeTableRecord& linetype) {
  const auto definition = odNew<OdDbLSDefinition>();
  definition->flags[0] = true;
  definition->component = getInternalComponent(code, true);
  store(linetype, definition);
}

void OdDgnLineStyleConverter::attachDefinition(const OdDgLineStyleTableRecord& style,
                                               OdDbLinetypeTableRecord& linetype) {
  style_ = &style;
  const auto definition = odNew<OdDbLSDefinition>();
  definition->flags = {style.getOptionsBit3Flag(), style.getRefersToElementFlag(),
                       style.getOptionsBit7Flag(), style.getOptionsBit5Flag(),
                       style.getFlagsBit1Flag()};
  definition->description = linetype.getName();
  if (style.getRefersToElementFlag()) {
    const auto model = style.database()->getDefaultModelId().open<OdDgModel>();
    definition->unitKind = 1;
    if (model) definition->unitScale = model->getUnitConversionFactor(kUors, kMasterUnits);
  }
  definition->component = convertComponent(style.findDefinition());
  store(linetype, definition);
}

// --- components

template <class Component>
OdSmartPtr<Component> OdDgnLineStyleConverter::make(OdDbLSComponent::Type type,
                                                    const OdString& description) {
  const auto component = odNew<Component>();
  component->componentType = type;
  component->description = description;
  component->guid = nextGuid_;
  OdDbLSObject::incrementGuid(nextGuid_);
  return component;
}

OdDbObjectId OdDgnLineStyleConverter::keep(const OdDbObjectPtr& component,
                                           const OdDgLineStyleResource& from, uint64_t handle,
                                           const char* kind) {
  const bool isOwn = style_->getRefersToElementFlag();
  const QFileInfo file(isOwn ? style_->database()->getFilename() : style_->getDescription());
  const OdString prefix = file.fileName().isEmpty() ? OdString() : file.fileName() + '-';
  const OdString stem = odDbValidName(prefix + kind + '-');
  OdDbDictionary& all = *OdDbLSObject::componentDictionary(drawing_);
  const OdString name =
      isOwn ? freeName(all, stem + OdString::number(uint32_t(handle))) : freeName(all, {}, stem);
  return converted_[&from] = all.setAt(name, component);
}

OdDbObjectId OdDgnLineStyleConverter::convertComponent(
    const OdDgLineStyleDefTableRecordPtr& definition) {
  const OdDgLineStyleResource* resource = definition ? definition->getResource() : nullptr;
  if (!resource) return {};
  const auto known = converted_.find(resource);
  if (known != converted_.end()) return known->second;
  const uint64_t handle = definition->elementId().getHandle();
  if (const auto code = OdDgLineCodeResource::cast(resource))
    return convertStrokePattern(*code, handle);
  if (const auto compound = OdDgCompoundLineStyleResource::cast(resource))
    return convertCompound(*compound, handle);
  if (const auto point = OdDgLinePointResource::cast(resource)) return convertPoint(*point, handle);
  return {};
}

OdDbObjectId OdDgnLineStyleConverter::convertStrokePattern(const OdDgLineCodeResource& code,
                                                           uint64_t handle) {
  const auto pattern =
      make<OdDbLSStrokePatternComponent>(OdDbLSComponent::kStrokePattern, code.description);
  if (code.options & code.kPhaseIsFraction) {
    pattern->phaseMode = pattern->kFraction;
    pattern->phaseFraction = code.phase;
  } else if (code.options & code.kCentered) {
    pattern->phaseMode = pattern->kCentered;
  } else {
    pattern->phase = code.phase;
  }
  pattern->iterationLimit = code.options & code.kLimitIterations;
  pattern->segmentMode = code.options & code.kRestartAtVertices;
  pattern->maxIterations = code.maxIterations;
  for (const OdDgLineCodeStroke& from : code.strokes) {
    OdDbLSStroke& s = pattern->strokes.emplace_back();
    s.isDash = from.isDash();
    s.followsCurve = from.mode & 2;
    s.isStretchable = from.mode & 4;
    s.strokeFlag3 = s.isDash && !(from.mode & 8);
    s.strokeFlag4 = s.isDash && !(from.mode & 16);
    s.length = from.length;
    s.startWidth = from.startWidth;
    const int change = from.endWidth > from.startWidth ? 4 : 8;
    s.endWidth = from.widthMode & change ? from.endWidth : from.startWidth;
    s.widthMode = from.widthMode & 3;
    s.capMode = from.capMode;
  }
  return keep(pattern, code, handle, "StrokePattern");
}

OdDbObjectId OdDgnLineStyleConverter::convertCompound(const OdDgCompoundLineStyleResource& from,
                                                      uint64_t handle) {
  const auto compound = make<OdDbLSCompoundComponent>(OdDbLSComponent::kCompound, from.description);
  // Known before its parts are: it may be one of them.
  const OdDbObjectId id = keep(compound, from, handle, "Compound");
  for (const OdDgCompoundComponentInfo& part : from.components) {
    const uint32_t code = part.component.id - 0x80000000;
    const OdDbObjectId component = part.component.kind()
                                       ? convertComponent(style_->findDefinition(part.component))
                                       : getInternalComponent(code < 8 ? int(code) : 0, false);
    if (!component.isNull()) compound->parts.push_back({part.offset, component});
  }
  return id;
}

OdDbObjectId OdDgnLineStyleConverter::convertPoint(const OdDgLinePointResource& from,
                                                   uint64_t handle) {
  const auto point = make<OdDbLSPointComponent>(OdDbLSComponent::kPoint, from.description);
  const auto base = style_->findDefinition(from.base);
  point->strokePattern = base && base->resourceAs<OdDgLineCodeResource>()
                             ? convertComponent(base)
                             : getInternalComponent(0, false);
  for (const OdDgLinePointSymbolInfo& info : from.symbols) {
    const OdDbObjectId symbol = convertSymbol(info.symbol);
    if (symbol.isNull()) continue;
    using Symbol = OdDbLSPointSymbolInfo;
    const int vertex = info.has(2)   ? Symbol::kOrigin
                       : info.has(4) ? Symbol::kVertices
                       : info.has(3) ? Symbol::kEnd
                                     : 0;
    Symbol& s = vertex ? point->setSymbolAtVertex(symbol, vertex)
                       : point->setSymbolForStroke(symbol, info.strokeNumber);
    s.placementFlags = {!info.has(10), !info.has(9), !info.has(8),
                        info.has(11),  info.has(14), info.has(15)};
    s.strokeMode = info.strokeMode();
    s.placementKind = info.has(6) ? 1 : info.has(5) ? 2 : 0;
    s.offsetX = info.offset.x;
    s.offsetY = info.offset.y;
    s.angle = info.angle * kPi / 180;
  }
  return keep(point, from, handle, "Point");
}

OdDbObjectId OdDgnLineStyleConverter::convertSymbol(const OdDgResourceLink& link) {
  const auto definition = style_->findDefinition(link);
  const auto from = definition ? definition->resourceAs<OdDgPointSymbolResource>() : nullptr;
  if (!from) return {};
  const auto known = converted_.find(from.get());
  if (known != converted_.end()) return known->second;

  const auto symbol = make<OdDbLSSymbolComponent>(OdDbLSComponent::kSymbol, from->description);
  symbol->symbolFlag1 = from->flags & 1;
  symbol->symbolParameter = symbol->symbolScale = from->scale;
  symbol->block = drawing_.recordNamed(OdDbFields::kBlocks, "*A");
  auto& block = *symbol->block.get<OdDbBlockTableRecord>();
  if (const auto cell = style_->findSymbolCell(*from, link).open<OdDgCellHeader>())
    cell->components()->forEach(kOdDgForRead, [&block](const OdDgElement& part) {
      OdDgnImportPE::importElement(part, block);
    });
  const bool isScaled = std::fabs(from->scale) > kGeTol && std::fabs(from->scale - 1) > kGeTol;
  block.forEachEntity([&](OdDbEntity& e) {
    if (isScaled) e.transformBy(OdGeMatrix3d::scaling(OdGeScale3d(1 / from->scale)));
    e.setColor(OdCmColor(OdCmColor::kByBlock));
  });
  return keep(symbol, *from, definition->elementId().getHandle(),
              link.kind() == link.kPointSymbolV7 ? "SymbolV7" : "Symbol");
}

// --- those that every design has

const std::vector<double>& OdDgnLineStyleConverter::internalDashes(int code) {
  static const std::vector<double> kDashes[] = {{},
                                                {0, -6},
                                                {4, -4},
                                                {8, -4},
                                                {8, -4, 0, -4},
                                                {2, -4},
                                                {0, -3, 6, -3, 0, -3},
                                                {8, -3, 2, -3}};
  return kDashes[code];
}

OdDbObjectId OdDgnLineStyleConverter::getInternalComponent(int code, bool isNamed) {
  constexpr double kUnit = 0.001;
  const OdString key = odFormat("DGN%d", code);
  OdDbDictionary& all = *OdDbLSObject::componentDictionary(drawing_);
  if (all.has(key)) return all.getAt(key);
  const auto component =
      make<OdDbLSInternalComponent>(OdDbLSComponent::kInternal, isNamed ? key : OdString());
  component->lineCodeNumber = code;
  component->lineCodeFlag = !isNamed && code;
  component->effectiveLineCode = int(uint32_t(code) | (component->lineCodeFlag ? 1u << 31 : 0));
  for (double dash : internalDashes(code)) {
    OdDbLSStroke& s = component->strokes.emplace_back();
    s.isDash = dash >= 0;
    s.length = std::fabs(dash) * kUnit;
  }
  if (!code) {
    component->strokes.emplace_back().isDash = true;
    component->strokes[0].length = std::numeric_limits<double>::max();
  }
  return all.setAt(key, component);
}

}  // namespace TD_DGN_IMPORT
