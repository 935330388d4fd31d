// A convex fragment of a face, on its way through the faces in front of it.
#pragma once

#include <climits>
#include <cstdint>

#include "VHLR/bsp/FragmentCorners.h"

// Answers for its depth and its attribute as the face that it shows; that face outlives it.
class GPolygonVhlr : public GBspTreeObjVhlr {
 public:
  uint32_t m_color;
  // Lower ones are painted first. What is seen through a transparent face is painted over it: of several faces the nearest
  // one comes first, and what isn't transparent last.
  int m_paintOrder = INT_MAX;

  // Takes the corners over. No uvs: empty. The source may be a fragment: the new one shows the same face.
  GPolygonVhlr(uint32_t color, Arr<double[3]> points, Arr<double[2]> uvs, GBspTreeObjVhlr const& source,
               bool isPerspective);
  // In the colour of the source's attribute, and in perspective when its element is.
  static Owner<GPolygonVhlr> make(GBspTreeObjVhlr const& source, FragmentCorners&& corners);
  // In the colour of this one.
  Owner<GPolygonVhlr> makePiece(FragmentCorners&& corners) const;

  // Fragments never stand in trees and hide nothing: both report so and answer 0 and false.
  int overlapCell(GBspTreeCell const& cell) const override;
  bool hideLine(GLineVhlr* line, double tolerance, double range[2], bool* onEdge, int* side) const override;

  GPolymeshAttrVhlr* getAttr() const override;
  bool isPointInside(double const p[3]) const override;
  int getNumPoints() const override { return m_corners.m_points.size(); }
  double const* getPoint(int i) const override { return m_corners.m_points[i]; }
  double const* getUV(int i) const override { return m_corners.m_uvs[i]; }
  bool hasUVs() const override { return !m_corners.m_uvs.empty(); }
  bool isEdgeVisible(int) const override { return false; }
  double getDepthAt(double const p[3]) const override;
  bool isPerspective() const override { return m_isPerspective; }
  GBspTreeObjVhlrBase const* getFace() const override { return m_face; }

  void setSource(GBspTreeObjVhlr const& source) { m_face = source.getFace(); }
  FragmentCorners const& getCorners() const { return m_corners; }

 private:
  FragmentCorners const m_corners;
  GBspTreeObjVhlrBase const* m_face;
  bool const m_isPerspective;
};
