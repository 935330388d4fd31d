// Pieces of a face's future boundary.
#pragma once

#include "VHLR/quadtree/objects/ObjectBaseVHLR.h"

class Edge;
class Face;
class Geometry;
class LineVHLR;
struct RelinkVertex;

class RelinkSequence {
 public:
  enum Kind : int { KIND_EDGE = 1, KIND_LINE = 2 };

  virtual ~RelinkSequence() = default;
  virtual Kind getKind() const = 0;
  virtual bool hasSameSource(RelinkSequence const& other) const = 0;

  // A new edge of the face through the points, which are lifted from the view onto its surface, always onto the side whose
  // normal agrees with the view, or disagrees if it is back-facing. The object gives the transform. Null: fewer than two
  // points hit the face.
  static Edge* createEdgeFromPoints(ObjectBaseVHLR const& object, Geometry* geom, Face* face, bool backFacing,
                                    Arr<RelinkVertex*> const& viewPnts, bool perspective);
};

// An edge of the old boundary.
class RelinkEdgeSequence : public RelinkSequence {
 public:
  Edge* const m_edge;

  explicit RelinkEdgeSequence(Edge* edge) : m_edge(edge) {}
  Kind getKind() const override { return KIND_EDGE; }
  bool hasSameSource(RelinkSequence const& other) const override;
};

// A line that cuts the face. It has one sequence in each direction, for the regions on its two sides.
class RelinkLineSequence : public RelinkSequence {
 public:
  LineVHLR const* const m_line;
  bool const m_reversed;

  RelinkLineSequence(LineVHLR const* line, bool reversed) : m_line(line), m_reversed(reversed) {}
  Kind getKind() const override { return KIND_LINE; }
  bool hasSameSource(RelinkSequence const& other) const override;  // also when both lines are one edge
};
