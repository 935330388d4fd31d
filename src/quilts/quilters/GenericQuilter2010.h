// Quilts of free-form seeds without singular sides, by a newer algorithm than GenericQuilter's.
#pragma once

#include <optional>

#include "quilts/SurfaceQuilt.h"
#include "quilts/quilters/ParamMap.h"
#include "quilts/quilters/ShiftedBoundingCurve.h"
#include "surfaces/ruled/RuledSurf.h"

// Surrounds the seed area, the box of the seed's working corners, with strips that continue it along its outward derivatives at
// its corners. Where the outward lines of a side run together, the strip ends there, in an apex if they come close, and has a
// second layer if the request goes on. Flat patches fill the corners between the strips.
//
// Side (c, s) is the low (s = 0) or high side of the seed area along which parameter c varies; its end e lies at the low or high
// bound of c. Divider 0 of an axis is the lowest.
class GenericQuilter2010 {
 public:
  GenericQuilter2010(SurfaceQuilt& quilt, OwnerArr<GNode>* debugGraphics)  // may be null
      : m_quilt(quilt), m_seed(*quilt.m_oSeedSurf), m_debugGraphics(debugGraphics) {}

  Err quilt();

 private:
  static constexpr int MAX_DIVIDERS = 6;  // two layers on either side

  struct Side {
    double extension = 0;  // how far the request goes beyond it
    double value = 0;      // of the parameter across it
    Owner<GCurve> curve;
    XYZ pnts[2], outwardDirs[2], dirsAcrossChord[2];
    XYZ chord;
    double outerValue = 0;  // where the strip ends
    double innerWidth = 0;  // of the first layer of two
    int numLayers = 1;
    bool hasApex = false;
    QuiltPatchSingularity apex;
  };

  struct Profile {
    GCurve const* curve;
    double const* pnt;  // unless there is a curve
  };

  // Where the strips of two sides meet: the corner patch lies between these dividers, by axis.
  struct Corner {
    int ends[2], near[2], far[2];
    Side const* sides[2];  // beyond which it lies, by the axis across
  };

  // Analysis of the seed area.
  bool measureExtensions();  // false: the request lies within the seed area
  Err makeBoundingCurve(int c, int s);
  void evaluateCorners();
  Err checkChords();
  void analyseSide(int c, int s);

  void layOutDividers(int axis);
  void makePatches();

  // The strips.
  Err extendSide(int c, int s);
  Err makeShiftedCurve(Side const& side, XYZ const (&newEnds)[2], Owner<GCurve>& shifted) const;
  // The turn of the bounding curve about its chord, before and after.
  static Err findSecondDirs(Side const& side, CurveDirs& source, CurveDirs& target);
  Err makeCurveBeyondApex(Side const& side, double scale, Owner<GCurve>& mirrored) const;

  // The corners and what lies beyond an apex.
  Err fillCorner(int u, int v);
  Err extendCorner(Corner const& corner);
  void makeParallelogram(Corner const& corner);
  void makeCornerToApex(Corner const& corner, int apexAxis);
  Err makeTriangle(Corner const& corner);
  void closeBeyondApex(int c, int s);

  // The outer profile lies on the side that is farther from the seed.
  static RuledSurf makeSurface(int c, int s, Profile const& outer, Profile const& inner);
  // The surface's u follows the parameter c, its v the other one.
  void setConstructed(int c, int column, int row, RuledSurf const& surface);
  ParamMap makeMap(int axis, int idx, bool isReversed = false) const;

  // The divider that ends a layer of the strip across that axis.
  int getFarDivider(int axis, int s, int layer) const { return m_base[axis] + (s == 0 ? -1 - layer : 2 + layer); }
  int getPatchIdx(int axis, int s, int layer) const { return m_base[axis] + (s == 0 ? -1 - layer : 1 + layer); }
  Arr<double> const& getDividers(int axis) const { return m_quilt.getDividers(axis); }
  QuiltPatch& getPatch(int column, int row) const {
    return *m_quilt.m_patches[row * (getDividers(0).size() - 1) + column];
  }
  std::optional<XYZ>& getGridPnt(int iu, int iv) { return m_gridPnts[iu][iv]; }
  void drawLine(XYZ const& from, XYZ const& to) const;

  SurfaceQuilt& m_quilt;
  Surface const& m_seed;
  OwnerArr<GNode>* const m_debugGraphics;

  double m_area[2][2];  // low and high corner of the seed area
  Side m_sides[2][2];
  int m_base[2];                                              // the seed's column and row
  std::optional<XYZ> m_gridPnts[MAX_DIVIDERS][MAX_DIVIDERS];  // by dividers of u and v; open ones are empty
};
