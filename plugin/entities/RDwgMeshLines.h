// The host has no meshes, so they arrive as the lines that they show.
#pragma once

#include "kit/database/OdDbMeshes.h"
#include "plugin/entities/RDwgEntityImporter.h"

// One that is closed ends with its first point.
using RDwgLines = std::vector<OdGePoint3dArray>;

// One line along all edges that hang together; it runs along some of them twice. Hidden edges count
// where no other is seen, and a mesh without faces is the line through its vertices.
RDwgLines rdwgLinesOf(const OdDbPolyFaceMesh& mesh);
// For a mesh whose faces have colours of their own: a mesh of the faces of each colour that shows
// edges.
std::vector<OdSmartPtr<OdDbPolyFaceMesh>> rdwgColorsOf(const OdDbPolyFaceMesh& mesh);
// The lines of its grid, in both directions. eDegenerateGeometry when the vertices make none.
RDwgLines rdwgLinesOf(const OdDbPolygonMesh& mesh);

// Each as a polyline with the properties of the source.
void rdwgAddLines(RDwgImporter& importer, const OdDbEntity& source, const RDwgLines& lines);
