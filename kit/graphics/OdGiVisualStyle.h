// How a view renders faces and edges. The numbers are those of the visual styles of drawings; what
// has no value is left to the renderer.
#pragma once

#include <optional>

#include "kit/graphics/OdGiTraits.h"

struct OdGiVisualStyle {
  static constexpr int kCustom = 10;
  int type = kCustom;

  enum DisplaySetting { kBackground = 1, kLights = 2, kMaterials = 4, kTextures = 8 };
  int displaySettings = 0;
  int shadowType = 0;  // 2: objects cast shadows on one another
  double brightness = 0;

  struct Faces {
    int lightingModel = 0;    // 0 unseen, 1 unlit, 2 lit
    int lightingQuality = 0;  // 2 for each vertex
    int colorMode = 0;        // 0 none, 1 the object's, 2 the background's, 3 `faceColor`
  };
  std::optional<Faces> faces;
  std::optional<OdCmColor> faceColor;
  std::optional<double> faceOpacity;

  std::optional<int> edgeModel;  // 0 no edges, 1 those of the objects
  std::optional<OdCmColor> edgeColor;
  std::optional<int> edgeWidth, hiddenEdgeLinetype;
  bool showsHiddenEdges = false;
};

class OdGiVisualStyleTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiVisualStyleTraits, OdGiSubEntityTraits)
  OdGiVisualStyle visualStyle;
};
