// What the public interface asks of geometries that come in.
#pragma once

class Geometry;

class GeometryValidation {
 public:
  static bool isClosedVolume(Geometry const* geometry);
  static bool isClosedVolume_(Geometry const* geometry);  // false for null
};
