// The intersector for quilts of cylinders, cones and surfaces of revolution.
#pragma once

#include "intersection/faceSurface/FaceDomainSurfaceIntersection.h"
#include "quilts/intersectors/SurfaceQuiltIntersector.h"

// These quilts have one base patch, and go all around in each row. The pieces meet wherever their ends are in one place.
class SurfaceQuiltIntersectorRev : public SurfaceQuiltIntersector {
 public:
  SurfaceQuiltIntersectorRev() = default;
  SurfaceQuiltIntersectorRev(SurfaceQuiltIntersectorRev&& other) noexcept;
  SurfaceQuiltIntersectorRev& operator=(SurfaceQuiltIntersectorRev&& other) noexcept;
  ~SurfaceQuiltIntersectorRev() override;

  void clear() override;
  Err init(SurfaceQuilt const* quilt, TessEpsCntrl const& epsCntrl, Envelope const* env,
           OwnerArr<GNode>* dbgNodes) override;
  void dump(ADumpContext& context) const override;
  Err computeIntersection(bool nonBaseOnly, Surface const* surf, Arr<GCurve const*> const* extrusionCurves,
                          Plane const* plane, OwnerArr<SurfaceQuiltLoop>& loops, double tol, bool baseConnectedOnly,
                          bool openOnly, OwnerArr<GNode>* dbgNodes) const override;

 private:
  int getBaseIdx() const { return m_baseIdx; }           // the base row among those of the working box
  int getVShift() const { return m_patchRanges[1][0]; }  // the quilt's row 0 of the working box

  bool isBaseWholeTurn() const;
  static Err joinNearEnds(Arr<SniAdjDesc>& descs, int i, double tol);
  bool makeDomainsOfRow(int iv, TessEpsCntrl const& epsCntrl, OwnerArr<GNode>* dbgNodes);

  int m_baseIdx = 0;
  // By row: on the column of the base patch and on the rest of the turn, or on its two halves when there is no rest.
  OwnerArr<FaceDomainSurfaceIntersection> m_spanDomains[2];
};
