// What a tree of the hidden-line engine holds, and the cells that it sorts its objects into.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GBspTreeObjVhlrBase;
class GLineVhlr;
class GPolymeshAttrVhlr;

// The rectangle of one node of the tree, borders included, and the line that halves it. Never stored in the nodes: a
// walk derives each child's cell from its parent's.
struct GBspTreeCell {
  float m_min[2], m_max[2];
  float m_split;
  int m_axis;  // 0: the line is x = m_split

  GBspTreeCell(float xmin, float ymin, float xmax, float ymax) : m_min{xmin, ymin}, m_max{xmax, ymax} {
    m_axis = xmax - xmin >= ymax - ymin ? 0 : 1;
    m_split = m_min[m_axis] + 0.5f * (m_max[m_axis] - m_min[m_axis]);
  }
  GBspTreeCell getChild(int side) const {  // 0 the low side, 1 the high one
    float low[2] = {m_min[0], m_min[1]}, high[2] = {m_max[0], m_max[1]};
    (side == 0 ? high : low)[m_axis] = m_split;
    return GBspTreeCell(low[0], low[1], high[0], high[1]);
  }
  float getSplitExtent() const { return m_max[m_axis] - m_min[m_axis]; }
};

enum CellOverlap : int { CELL_MISSED = 0, CELL_REACHED = 3, CELL_INSIDE = 4 };  // inside: the object covers it whole
enum SplitSides : int { SPLIT_LOW = 1, SPLIT_HIGH = 2, SPLIT_BOTH = 3 };

// x and y lie on the page, z is the depth: larger is nearer to the eye.
class GBspTreeObj {
 public:
  virtual ~GBspTreeObj() = default;
  virtual int overlapCell(GBspTreeCell const& cell) const;
  virtual int getSplitSides(GBspTreeCell const& cell) const;
  virtual double getMinX() const = 0;
  virtual double getMaxX() const = 0;
  virtual double getMinY() const = 0;
  virtual double getMaxY() const = 0;
  virtual double getMinZ() const = 0;
  virtual double getMaxZ() const = 0;
};

// By the extent of the object. What touches the line lies on both sides.
int getSplitSidesOfExtent(GBspTreeObj const& obj, GBspTreeCell const& cell);
inline int getSplitSidesOfBox(Outline const& box, GBspTreeCell const& cell) {
  if (box.m_max[cell.m_axis] < cell.m_split) return SPLIT_LOW;
  return cell.m_split < box.m_min[cell.m_axis] ? SPLIT_HIGH : SPLIT_BOTH;
}

// Flat on the page, by a box of its own.
class GBspTreeFlatObj : public GBspTreeObj {
 public:
  int getSplitSides(GBspTreeCell const& cell) const override { return getSplitSidesOfBox(m_box, cell); }
  double getMinX() const override { return m_box.m_min[0]; }
  double getMaxX() const override { return m_box.m_max[0]; }
  double getMinY() const override { return m_box.m_min[1]; }
  double getMaxY() const override { return m_box.m_max[1]; }
  double getMinZ() const override { return 0; }
  double getMaxZ() const override { return 0; }

 protected:
  Outline m_box;
};

// Faces and the fragments that are cut out of them.
class GBspTreeObjVhlr : public GBspTreeObj {
 public:
  int getSplitSides(GBspTreeCell const& cell) const final { return getSplitSidesOfBox(m_box, cell); }
  double getMinX() const final { return m_box.m_min[0]; }
  double getMaxX() const final { return m_box.m_max[0]; }
  double getMinY() const final { return m_box.m_min[1]; }
  double getMaxY() const final { return m_box.m_max[1]; }
  double getMinZ() const final { return m_box.m_min[2]; }
  double getMaxZ() const final { return m_box.m_max[2]; }

  virtual GPolymeshAttrVhlr* getAttr() const = 0;
  virtual bool isPointInside(double const p[3]) const = 0;  // by x and y
  virtual int getNumPoints() const = 0;
  virtual double const* getPoint(int i) const = 0;
  virtual double const* getUV(int i) const = 0;
  virtual bool hasUVs() const = 0;
  // Of the edge that starts at corner i.
  virtual bool isEdgeVisible(int i) const = 0;
  // Whether the outline covers a stretch of the line, whatever the depth. The range is along the line's major axis. When
  // the line runs along an edge that is drawn, side tells where the face lies: 1 on the positive side of the line's
  // equation, -1 on the other; the line then takes a note of the face's colour.
  virtual bool hideLine(GLineVhlr* line, double tolerance, double range[2], bool* onEdge, int* side) const = 0;
  virtual double getDepthAt(double const p[3]) const = 0;
  virtual bool isPerspective() const = 0;

  // The face itself, or the one that a fragment shows.
  virtual GBspTreeObjVhlrBase const* getFace() const = 0;

 protected:
  // Call once, when the corners stand. The depths of the viewport are widened by the box's.
  void updateExtremes();

 private:
  Outline m_box;
};

// The corners in their order, emptied first; the second form gives their surface parameters too.
void getPoints(GBspTreeObjVhlr const& obj, Arr<double[3]>* points);
void getPointsAndUVs(GBspTreeObjVhlr const& obj, Arr<double[3]>* points, Arr<double[2]>* uvs);
