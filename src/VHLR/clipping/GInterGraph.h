// The closed loops among segments of a plane section.
#pragma once

#include "VHLR/quadtree/GQuadTree.h"
#include "VHLR/quadtree/GQuadTreePoints.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "curves/loops/CurveLoop.h"

class Face;
class Geometry;
class GNode;
struct GInterGraphLink;

struct GInterGraphPoint {
  XYZ m_pnt;
  Arr<GInterGraphLink*> m_links;  // those that end here
};

struct GInterGraphLink {
  GInterGraphPoint* m_ends[2];  // null: removed
  bool m_visited = false;

  GInterGraphLink(GInterGraphPoint* a, GInterGraphPoint* b) : m_ends{a, b} {}
  virtual ~GInterGraphLink() = default;
  GInterGraphPoint* getFarEnd(GInterGraphPoint const* pnt) const { return m_ends[m_ends[0] == pnt ? 1 : 0]; }
};

// Collects the segments in any order. Points closer than 1e-9 are one.
class GInterGraph {
 public:
  GInterGraph(double const (*box)[3], double const planePnt[3], double const planeNormal[3]);
  virtual ~GInterGraph() = default;
  // The links of one loop, in order; false ends the search.
  virtual bool addLoop(Arr<GInterGraphLink*> const& links) = 0;
  // Hands over each closed loop. The graph is empty afterwards.
  virtual void findLoops();

  GInterGraphPoint* findOrAddPoint(double const pnt[3]);
  // A segment that comes again cancels itself: both are gone, and the answer is null.
  GInterGraphLink* addLink(GInterGraphPoint* a, GInterGraphPoint* b);

 protected:
  XYZ const m_planePnt, m_planeNormal;
  bool m_haveCommonSides = false;  // two links leave a point in one direction

 private:
  static void removeLink(GInterGraphLink* link);
  static void removeChain(GInterGraphPoint* end);
  void removeOpenChains();
  void sortPointsAndLinks();
  GInterGraphLink* chooseNextLink(GInterGraphPoint const* pnt, GInterGraphLink const* link) const;
  bool trace(GInterGraphPoint* pnt, GInterGraphLink* start, Arr<GInterGraphLink*>& loop) const;

  OwnerArr<GInterGraphPoint> m_pnts;
  OwnerArr<GInterGraphLink> m_links;  // removed ones too
  GQuadTree m_index;
  GFastArray m_found;
};

// A side of the section in the direction of the facet that is kept there: counter-clockwise around a body, clockwise around a
// hollow.
struct SectionSegment {
  GInterGraphPoint *m_start, *m_end;
};

// Makes a planar face of the loops. Bodies whose loops are in each other's way get one each.
class MyInterGraph : public GInterGraph {
 public:
  using GInterGraph::GInterGraph;
  void addSegment(SectionSegment const& segment);  // as a link too
  bool addLoop(Arr<GInterGraphLink*> const& links) override;
  // Adds geometries, the caller's, and the face of each. Nothing without loops, or if they can't bound a face.
  void makeSectionFace(Arr<GNode*>& sectionNodes, Arr<Face*>& sectionFaces);

 private:
  Face* addFace(Owner<Geometry>& geom) const;  // to a new one; null if the loops can't bound it
  void flipByNesting() const;                  // outer loops run counter-clockwise
  bool coversSection(Face const* face) const;
  bool makeFaceOfEachBody(Arr<GNode*>& sectionNodes, Arr<Face*>& sectionFaces) const;

  Arr<SectionSegment> m_segments;
  OwnerArr<CurveLoop> m_loops;
  bool m_areTouching = false;
};

// A vertex of a mesh in a quad-tree.
class MeshQuadTreePoint : public GQuadTreePoint3D {
 public:
  MeshQuadTreePoint(double const pnt[3], int idx) : GQuadTreePoint3D(pnt), m_idx(idx) {}
  int getIdx() const { return m_idx; }

 private:
  int m_idx;
};
