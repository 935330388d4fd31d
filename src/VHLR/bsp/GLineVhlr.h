// A straight line that is traced for visibility, or a piece of one.
#pragma once

#include <algorithm>
#include <cstdint>

#include "VHLR/bsp/DrawnAttributes.h"
#include "VHLR/bsp/GBspTreeObj.h"

// Belongs to one task at a time.
class GLineVhlr : public GBspTreeObj {
 public:
  XYZ m_p0, m_p1;
  // nx x + ny y + d = 0 with a unit normal, to the right of the way from p0 to p1; zeros for a line that was made short.
  // Pieces keep the equation of their line.
  double m_normal[2] = {0, 0}, m_offset = 0;
  uint32_t m_color;              // blended with the transparent faces in front
  double m_t0, m_t1;             // on the drawn curve
  int m_sequence = 0;            // brings the results of parallel tasks back into their order
  RefPtr<GLineAttrVhlr> m_attr;  // never null
  int m_numTransparent = 0;      // faces blended into the colour

  // The face that was met along an edge on the line, on either side of its equation.
  struct SideFace {
    bool m_isMet = false;
    uint32_t m_color = 0;
  };
  SideFace m_negativeSide, m_positiveSide;

  int m_axis;  // the major one: 1, y, also when both extents are equal
  bool m_isShort;
  bool m_isPerspective;

  // Unless the line is short, its ends and their parameters are exchanged where needed, so that it runs up its axis.
  GLineVhlr(GLineAttrVhlr* attr, double const p0[3], double const p1[3], double t0, double t1);
  // The piece of a line between two of its points, with the parameters between which it lies.
  GLineVhlr(GLineVhlr const& line, double const p0[3], double const p1[3], double t0, double t1);
  GLineVhlr(GLineVhlr const&) = default;

  int overlapCell(GBspTreeCell const& cell) const override;
  int getSplitSides(GBspTreeCell const& cell) const override { return getSplitSidesOfExtent(*this, cell); }
  double getMinX() const override { return std::min(m_p0.x, m_p1.x); }
  double getMaxX() const override { return std::max(m_p0.x, m_p1.x); }
  double getMinY() const override { return std::min(m_p0.y, m_p1.y); }
  double getMaxY() const override { return std::max(m_p0.y, m_p1.y); }
  double getMinZ() const override { return std::min(m_p0.z, m_p1.z); }
  double getMaxZ() const override { return std::max(m_p0.z, m_p1.z); }

  // Signed, positive on the side that the normal points to.
  double getDistance(double const p[3]) const { return m_normal[0] * p[0] + m_normal[1] * p[1] + m_offset; }
};
