// What the sides of a face leave of it when they move.
#pragma once

#include <vector>

#include "basalt/Containers.h"
#include "basalt/geometry/Outline.h"
#include "basalt/geometry/UV.h"

class CurveLoop;
class Face;
class GCurve;
class OffsetBoundaryBySideFaceHelper;

// The part of a face within the last offset of its whole boundary. The offsetter must outlive it unchanged.
class OffsetInterior {
 public:
  // withHoles: false where strips beside holes may stay uncut. Then only what lies beyond the outlines is known.
  OffsetInterior(OffsetBoundaryBySideFaceHelper const& offsetter, bool withHoles);

  // Whether there is more to know than that the interior lies beside each offset curve. Never so where the offset boundary is
  // open or runs around the surface.
  bool isKnown() const { return m_isKnown; }
  // Surely nothing is left.
  bool isEmpty() const { return m_isKnown && m_stretches.empty(); }

  enum Place { UNKNOWN, WITHIN, BEYOND, ACROSS };
  // Where a part of the face lies. UNKNOWN: it is too thin, or the interior isn't known.
  // Of round faces it is only known whether anything is left: their curves lie too far from the edges that they become.
  Place findPlace(Face const& part) const;
  // Whether the part has surely kept some of the strips.
  bool isExceededBy(Face const& part) const;

 private:
  struct Bound {
    CurveLoop const* m_loop;
    bool m_isHole;
    Arr<double[2]> m_polygon;  // in the parameters of the surface
    Outline2d m_box;           // of the polygon
  };
  // A part of an offset curve with the interior beside it, in normalised parameters.
  struct Stretch {
    GCurve const* m_curve;
    Outline m_box;
    double m_start, m_end;
  };
  bool findBounds(OffsetBoundaryBySideFaceHelper const& offsetter);
  bool findStretches();
  bool hasInteriorBeside(Bound const& bound, GCurve const& curve, double t) const;
  // inside: a bound that the point lies next to, on the inner side.
  bool contains(UV const& pnt, Bound const* inside) const;
  bool runsThrough(Face const& part) const;

  Face const& m_face;
  bool const m_withHoles;
  std::vector<Bound> m_bounds;
  std::vector<Stretch> m_stretches;
  bool const m_isKnown;
};
