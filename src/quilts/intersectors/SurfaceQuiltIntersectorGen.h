// The intersector for quilts of any seed surface.
#pragma once

#include "intersection/faceSurface/FaceDomainSurfaceIntersection.h"
#include "pictor/curves/GCurve.h"
#include "quilts/intersectors/SurfaceQuiltIntersector.h"

// Intersects the base patches as one piece of the seed, and every other patch by itself. Pieces meet in corners of the grid, or on
// the curves above the dividers between two patches.
class SurfaceQuiltIntersectorGen : public SurfaceQuiltIntersector {
 public:
  SurfaceQuiltIntersectorGen() = default;
  SurfaceQuiltIntersectorGen(SurfaceQuiltIntersectorGen&& other) noexcept;
  SurfaceQuiltIntersectorGen& operator=(SurfaceQuiltIntersectorGen&& other) noexcept;
  ~SurfaceQuiltIntersectorGen() override;

  void clear() override;
  Err init(SurfaceQuilt const* quilt, TessEpsCntrl const& epsCntrl, Envelope const* env,
           OwnerArr<GNode>* dbgNodes) override;
  void dump(ADumpContext& context) const override;
  Err computeIntersection(bool nonBaseOnly, Surface const* surf, Arr<GCurve const*> const* extrusionCurves,
                          Plane const* plane, OwnerArr<SurfaceQuiltLoop>& loops, double tol, bool baseConnectedOnly,
                          bool openOnly, OwnerArr<GNode>* dbgNodes) const override;

 private:
  enum CornerType : int { NO_CORNER = 0, REGULAR_CORNER = 1, SINGULAR_CORNER = 2 };
  struct EndSites;

  OwnerArr<FaceDomainSurfaceIntersection> const& getPatchDomains() const { return m_patchDomains; }

  int getNumDividers(int axis) const;
  int getPatchIdx(int iu, int iv) const { return iv * (getNumDividers(0) - 1) + iu; }
  int getCornerIdx(int iu, int iv) const { return iv * getNumDividers(0) + iu; }
  // The curve of constant u (axis 0) or v on the upper side of a patch; -1 at the border of the quilt.
  int getBoundCurveIdx(int axis, int iu, int iv) const;
  OwnerArr<GCurve> const& getBoundCurves(int axis) const { return axis == 0 ? m_uBoundCurves : m_vBoundCurves; }

  bool getRange(int axis, int i, double (&range)[2]) const;  // of the working box in one column or row; false: none
  bool makeBaseDomain(TessEpsCntrl const& epsCntrl);
  void makePatchDomains(TessEpsCntrl const& epsCntrl, OwnerArr<GNode>* dbgNodes);
  void makePatchDomain(int iu, int iv, double const (*box)[2], TessEpsCntrl const& epsCntrl, OwnerArr<GNode>* dbgNodes);
  bool isPatchIntersected(int iu, int iv) const;
  void makeBoundCurves(int axis);
  void evaluateCorners();

  // Whether a curve in a patch beside the base patches lies on their border.
  bool runsAlongBase(int iu, int iv, CurveLoop const& loop, double tol) const;
  Err aggregatePatchLoopsInQuiltLoops(OwnerArr<SurfaceQuiltLoop>& patchLoops, OwnerArr<SurfaceQuiltLoop>& loops,
                                      double tol, bool baseConnectedOnly) const;
  Err classifyEndPoints(double const (&pnt0)[3], double const (&pnt1)[3], int patchU, int patchV, EndType& type0,
                        EndType& type1, int& id0, int& id1, double tol) const;
  EndSites findEndSites(int patchU, int patchV) const;
  void classifyEnd(EndSites const& sites, double const* pnt, double tol, EndType& type, int& id) const;
  static Err joinKnownEnds(Arr<SniAdjDesc>& descs, int i, double tol);

  void dumpColumns(ADumpContext& context) const;
  void dumpCornerRow(ADumpContext& context, int row) const;
  void dumpPatchRow(ADumpContext& context, int iv) const;

  Owner<FaceDomainSurfaceIntersection> m_oBaseDomain;
  OwnerArr<FaceDomainSurfaceIntersection> m_patchDomains;  // row after row; null for base patches and those without one
  Arr<double[3]> m_cornerPnts;                             // of the grid, row after row
  Arr<int> m_cornerTypes;                                  // CornerType
  OwnerArr<GCurve> m_uBoundCurves;                         // row after row, above the inner dividers; may be null
  OwnerArr<GCurve> m_vBoundCurves;                         // column after column
};
