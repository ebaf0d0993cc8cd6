// The groups that all entities have: layer, colour, line type and the like, and a stored picture.
#pragma once

class DxfFieldReader;
class OdDbEntity;

// Takes them from the object that the reader has been started with.
void dxfReadEntityCommon(DxfFieldReader& in, OdDbEntity& entity);
