#pragma once

class JsonWriter;
class REntity;

// An entity with its geometry as one JSON object. Points are in the coordinates of its block,
// angles are radians.
void writeEntity(JsonWriter& json, const REntity& entity);
