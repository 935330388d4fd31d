// Quilts of free-form seeds with at most one side that is a point.
#pragma once

#include "quilts/SurfaceQuilt.h"

// Surrounds the seed area, the box of the seed's working corners, with patches that continue it along its outward derivatives. The
// two belts, iso-lines of the seed, cut its sides into halves; the derivatives where they cross a side anchor the extension there.
// Where outward lines of a side meet, the extension ends in an apex, beyond which there is nothing but that point.
//
// Axis c is 0 for u and 1 for v. Side (c, s) is the low (s = 0) or high side of the seed area along which parameter c varies. Its
// end e lies at the low or high bound of c, so that it shares that corner with end s of side (1 - c, e).
class GenericQuilter {
 public:
  // Debug graphics may be null, of the analysis and of the borders of patches that continue the seed itself.
  GenericQuilter(SurfaceQuilt& quilt, OwnerArr<GNode>* debugGraphics, OwnerArr<GNode>* borderGraphics);

  Err quilt(double beltU, double beltV);

 private:
  enum SideState {
    REGULAR,
    SINGULAR,      // the side is one point
    APEX_INSIDE,   // the outward lines meet before the end of the grid
    APEX_AT_BOUND  // or right at it
  };

  struct Side {
    SideState state = REGULAR;
    QuiltPatchSingularity singularity;  // the side's own point, or its apex
    XYZ beltPoint, beltDir;             // where the belt crosses, and the outward derivative there
    Owner<GCurve> halfCurves[2];        // from each end to the belt; none for a half without length
    double chords[2] = {0, 0};          // between the ends of these curves
    XYZ cornerPoints[2], cornerDirs[2];
    bool isRedirected = false;      // some corner direction was turned towards a common point
    double tipDists[2] = {-1, -1};  // along beltDir, the point in which a half converges on its own
    bool continuesSeed = false;     // beyond this side lies the seed surface itself

    bool hasApex() const { return state == APEX_INSIDE || state == APEX_AT_BOUND; }
  };

  // How the outward line at one end of a side meets that of the belt.
  struct Convergence {
    bool meets = false;
    bool meetsInGrid = false;
    double beltParam = 0;
  };

  struct Corner;

  // Analysis of the seed area.
  bool measureExcess();  // false: the request lies within the seed area
  Err placeBelt(int axis, double value);
  Err evaluateCorners();
  Err analyseSide(int c, int s);
  Err makeHalfCurve(int c, int s, int e);
  Err checkSingularSides();
  Convergence findConvergence(int c, int s, int e) const;
  Err examineOutwardLines(int c, int s);
  QuiltPatchSingularity makeSingularity(int varyingIdx, double constValue, double const* pnt);

  // The grid.
  void layOutDividers(int axis);
  void makePatches();
  void makePatchBeyondPoint(int c, int s);

  // The patches around the seed area.
  Err extendSide(int c, int s, int half);
  void continueSeed(int c, int half, int const (&idxs)[2]);
  Err makeFarCurve(int c, int s, int half, Owner<GCurve>& farCurve);
  Err matchSeed(int c, int s, int half, Surface& surface) const;
  void addNeighbourSingularities(int c, int half, QuiltPatch& patch) const;
  Err extendCorner(int a, int b);
  void collapseCorner(Corner const& corner);
  Err makeParallelogram(Corner const& corner);
  Err makeCornerToApex(Corner const& corner, int apexAxis);
  Err makeTriangle(Corner const& corner);
  QuiltPatch& getPatchBeyond(Corner const& corner, int axis) const;
  Err orientCornerPatch(Corner const& corner, QuiltPatch& patch) const;

  bool isSplit(int axis) const { return m_quilt.getBaseRange(axis, 0) != m_quilt.getBaseRange(axis, 1); }
  Arr<double> const& getDividers(int axis) const { return m_quilt.getDividers(axis); }
  QuiltPatch& getPatch(int iu, int iv) const;
  // The first column or row beyond the base patches, or one further out.
  int getOuterIdx(int axis, int end, int further = 0) const {
    return end == 1 ? m_quilt.getBaseRange(axis, 1) + 1 + further : m_quilt.getBaseRange(axis, 0) - 1 - further;
  }

  SurfaceQuilt& m_quilt;
  Surface const& m_seed;
  OwnerArr<GNode>* const m_debugGraphics;
  OwnerArr<GNode>* const m_borderGraphics;

  double m_area[2][2];    // low and high corner of the seed area
  double m_excess[2][2];  // by axis and end: how far the request goes beyond the area, 0 for not at all
  double m_outer[2][2];   // the bounds of the grid
  double m_belts[2];
  int m_beltSides[2];      // the end of the area along which a belt runs, -1 for none
  int m_extensions[2][2];  // columns or rows beyond the area
  Side m_sides[2][2];
};
