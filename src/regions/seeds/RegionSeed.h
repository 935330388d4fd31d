// Stored curves from which regions are to be made.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "curves/loops/CurveLoop.h"

class Face;
class Geometry;
class Trf;

// Groups ("regions") of chains of curves ("loops"), all in one array. Whether a loop is open isn't stored: its curves tell.
//
// What comes into a seed becomes its own and loses its style. With `validate` a seed that isn't valid afterwards is emptied.
class RegionSeed {
  A_RUNTIME_PLAIN(RegionSeed)

  RegionSeed() = default;
  RegionSeed(double offset, double width) : m_offset(offset), m_width(width) {}
  RegionSeed(RegionSeed const& other);
  RegionSeed& operator=(RegionSeed const&) = delete;

  // Null and empty input stays with the caller and changes nothing.
  void acquireCurve(GCurve* curve, bool opensRegion, bool validate);
  void acquireLoop(Owner<CurveLoop>& loop, bool opensRegion, bool validate);
  void acquireRegion(OwnerArr<CurveLoop>& loops, bool validate);  // all into a new region

  // The range of the curve's shadow at a height, as a region of its own. ERR_FAILURE: next to nothing is left.
  Err addSeedFromCurve(GCurve const* curve, double const* range, double z);

  // The section at a height, after the transform if there is one. The tags of the curves are those of the cut faces.
  static Err makeSeedsFromFaces(Arr<Face const*>& faces, Trf const* trf, double z, double offset, double width,
                                RegionSeed& seed);
  // Outlines run clockwise seen from above, holes counter-clockwise. A failure keeps the regions made before.
  static Err makeSeedsFromSolid(Arr<Geometry const*> const& solids, Trf const* trf, double z, RegionSeed& seed);

  void clearRegions();
  void clearCurveStyles();
  void swap(RegionSeed& other);
  void setOffset(double offset) { m_offset = offset; }
  void setWidth(double width) { m_width = width; }

  double getOffset() const { return m_offset; }
  double getWidth() const { return m_width; }
  bool isBubble() const { return m_offset > DOUBLE_EPS; }
  OwnerArr<GCurve> const& getAllCurves() const { return m_allCurves; }
  int numRegions() const { return m_regionStarts.size(); }
  int numCurveLoops(int region) const;
  GCurve const* getSeedCurveByIndex(int i) const;
  CurveLoop* getSeedCurveLoop(int region, int k) const;  // copies, the caller's; null: none there
  bool isValid() const;                                  // nothing in it is empty

 private:
  CurveLoop* getCurveLoop(int i) const;
  void openRegion() { m_regionStarts.append(m_loopStarts.size()); }
  void emptyUnlessValid();

  OwnerArr<GCurve> m_allCurves;
  double m_offset = 0;
  double m_width = 0;
  Arr<int> m_loopStarts;    // the first curve of each loop
  Arr<int> m_regionStarts;  // the first loop of each region
};
