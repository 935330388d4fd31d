// Whether faces lie behind others, as the parts of a wall lie against each other.
#pragma once

#include "basalt/Containers.h"

class Edge;
class Face;
class Geometry;
struct EdgeDataCache;

class FacesAreCoveredOptions {
 public:
  explicit FacesAreCoveredOptions(bool handleInnerHole = true) : m_handleInnerHole(handleInnerHole) {}

  // A face with a hole inside the other doesn't cover that.
  bool getHandleInnerHole() const { return m_handleInnerHole; }
  FacesAreCoveredOptions& setHandleInnerHole(bool on) {
    m_handleInnerHole = on;
    return *this;
  }

 private:
  bool m_handleInnerHole;
};

// Whether each face has a covering one: on the same surface, looking the other way, with the whole boundary of the face in
// it. Only points of the boundary are tested, between two crossings at least one if the faces have the same parameters.
//
// The cache may serve many calls, one after the other, while its edges stay as they are.
bool facesAreCovered(Arr<Face const*> const& faces, Arr<Face const*> const& coveringFaces,
                     crs::Map<Edge const*, EdgeDataCache>* cache, FacesAreCoveredOptions const& options);
// By active faces of the geometry.
bool facesAreCoveredByGeom(Arr<Face const*> const& faces, Geometry const* geom, FacesAreCoveredOptions const& options);
