// The planar faces that hide lines and are painted. They never change once they are made, so that tracing tasks may read
// them; they are made on one thread, since each widens the depths of its viewport.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "VHLR/bsp/DrawnAttributes.h"
#include "VHLR/bsp/GBspTreeObj.h"

// Corners run counter-clockwise on the page: a face hides what lies to the left of all its edges.
class GBspTreeObjVhlrBase : public GBspTreeObjVhlr {
 public:
  int overlapCell(GBspTreeCell const& cell) const override;
  GPolymeshAttrVhlr* getAttr() const final { return m_attr.get(); }
  bool hideLine(GLineVhlr* line, double tolerance, double range[2], bool* onEdge, int* side) const final;
  double getDepthAt(double const p[3]) const final { return m_plane[0] * p[0] + m_plane[1] * p[1] + m_plane[2]; }
  bool isPerspective() const final { return m_isPerspective; }
  GBspTreeObjVhlrBase const* getFace() const final { return this; }

  // False for a face that is seen edge-on. It hides and shows nothing, and a tree doesn't take it.
  bool hasDepths() const;

 protected:
  // The normal may have any length. The face lies in the plane through the point.
  GBspTreeObjVhlrBase(double const normal[3], double const point[3], GPolymeshAttrVhlr* attr);

  // Without a look at the outputs of edges.
  virtual bool coverLine(GLineVhlr const& line, double tolerance, double range[2], bool* onEdge, int* side) const = 0;

 private:
  double m_plane[3];  // z = m_plane[0] x + m_plane[1] y + m_plane[2]
  RefPtr<GPolymeshAttrVhlr> const m_attr;
  bool const m_isPerspective;
};

// Any number of corners; all edges are drawn.
class GConvexVhlr : public GBspTreeObjVhlrBase {
 public:
  GConvexVhlr(Arr<double[3]> const& points, Arr<double[2]> const* uvs, double const normal[3], GPolymeshAttrVhlr* attr);

  bool isPointInside(double const p[3]) const override;
  int getNumPoints() const override { return m_points.size(); }
  double const* getPoint(int i) const override { return m_points[i]; }
  double const* getUV(int i) const override { return m_uvs[i]; }
  bool hasUVs() const override { return !m_uvs.empty(); }
  bool isEdgeVisible(int) const override { return true; }

 protected:
  bool coverLine(GLineVhlr const& line, double tolerance, double range[2], bool* onEdge, int* side) const override;

 private:
  Arr<double[3]> m_points;
  Arr<double[2]> m_uvs;
};

// Bit i: the edge from corner i to the next one is drawn.
using EdgeVisibility = uint8_t;
constexpr EdgeVisibility ALL_EDGES_VISIBLE = 0x7;

class GTriangleVhlr : public GBspTreeObjVhlrBase {
 public:
  // uvs may be null.
  GTriangleVhlr(XYZ const points[3], UV const uvs[3], EdgeVisibility visibleEdges, double const normal[3],
                GPolymeshAttrVhlr* attr);

  bool isPointInside(double const p[3]) const override;
  int getNumPoints() const override { return 3; }
  double const* getPoint(int i) const override { return m_points[i]; }
  double const* getUV(int i) const override { return (*m_uvs)[i]; }
  bool hasUVs() const override { return bool(m_uvs); }
  bool isEdgeVisible(int i) const override;

 protected:
  bool coverLine(GLineVhlr const& line, double tolerance, double range[2], bool* onEdge, int* side) const override;

 private:
  XYZ m_points[3];
  Owner<std::array<UV, 3>> m_uvs;
  EdgeVisibility m_visibleEdges;
};

// All edges are drawn.
class GQuadVhlr : public GBspTreeObjVhlrBase {
 public:
  // uvs may be null.
  GQuadVhlr(XYZ const points[4], UV const uvs[4], double const normal[3], GPolymeshAttrVhlr* attr);

  bool isPointInside(double const p[3]) const override;
  int getNumPoints() const override { return 4; }
  double const* getPoint(int i) const override { return m_points[i]; }
  double const* getUV(int i) const override { return (*m_uvs)[i]; }
  bool hasUVs() const override { return bool(m_uvs); }
  bool isEdgeVisible(int) const override { return true; }

 protected:
  bool coverLine(GLineVhlr const& line, double tolerance, double range[2], bool* onEdge, int* side) const override;

 private:
  XYZ m_points[4];
  Owner<std::array<UV, 4>> m_uvs;
};

// Its corners stand in the points of its attribute, which must hold them before it is made and as long as it lives.
class GIndexTriangleVhlr : public GBspTreeObjVhlrBase {
 public:
  GIndexTriangleVhlr(int const indices[3], EdgeVisibility visibleEdges, double const normal[3],
                     GPolymeshAttrVhlr* attr);

  bool isPointInside(double const p[3]) const override;
  int getNumPoints() const override { return 3; }
  double const* getPoint(int i) const override { return getAttr()->m_points[m_indices[i]]; }
  double const* getUV(int i) const override { return getAttr()->m_uvs[m_indices[i]]; }
  bool hasUVs() const override { return !getAttr()->m_uvs.empty(); }
  bool isEdgeVisible(int i) const override;

 protected:
  bool coverLine(GLineVhlr const& line, double tolerance, double range[2], bool* onEdge, int* side) const override;

 private:
  int m_indices[3];
  EdgeVisibility m_visibleEdges;
};
