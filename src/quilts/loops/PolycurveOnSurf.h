// A chain of curves on a surface, cut into intervals that know where they lie against a face.
#pragma once

#include <utility>

#include "basalt/Containers.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/PolycurveFunctions.h"

class ADumpContext;
class CurveLoop;
class SurfaceQuiltLoop;

class PolycurveOnSurf {
 public:
  enum LoopType : int { NotSetYet = 0, DegenPoint = 1, OpenLoop = 2, ClosedLoop = 3 };
  enum IntervalLocation : int {
    Unknown = 0,
    Outside = 1,
    OuterMostBoundary = 2,
    InnerBoundary = 3,
    OuterBoundary = 4,
    Inside = 5,
    Hole = 6
  };
  static char const* const LoopTypeNames[4];
  static char const* const IntervalLocationNames[7];

  PolycurveOnSurf() = default;
  PolycurveOnSurf(PolycurveOnSurf const&) = delete;
  ~PolycurveOnSurf();

  LoopType getType() const { return m_type; }
  double const* getDegenPoint() const { return m_degenPoint; }
  OwnerArr<GCurve> const& getCurves() const { return m_curves; }
  OwnerArr<GCurve>& getCurvesFW() { return m_curves; }
  Arr<PolycurveParam> const& getDivParams() const { return m_divParams; }
  Arr<IntervalLocation> const& getLocations() const { return m_locations; }

  void reset();
  bool isValid() const;
  // The runs of intervals that aren't outside the face.
  Err getFaceIntervals(Arr<std::pair<int, int>>& divParamIdxs) const;
  Err getFaceIntervals(Arr<std::pair<PolycurveParam, PolycurveParam>>& params) const;
  Err copyInterval(int firstDivParam, int lastDivParam, Owner<CurveLoop>& loop) const;
  Err copyInterval(bool normalized, PolycurveParam start, PolycurveParam end, Owner<CurveLoop>& loop) const;
  Err flip();
  // Appends the connecting loop and then the other chain. The patches of the curves may be null.
  Err absorbAnother(SurfaceQuiltLoop& connection, PolycurveOnSurf& other, Arr<std::pair<int, int>>* patchIdxs,
                    Arr<std::pair<int, int>> const* otherPatchIdxs);

  void dump(ADumpContext& context) const;

 private:
  friend class FacePlusEnvelopeIntersector;
  friend struct SamplePolycurveOnSurf;  // lets tests fill chains by hand

  bool hasCurveType() const { return m_type == OpenLoop || m_type == ClosedLoop; }
  bool areDivParamsValid() const;
  bool areCurvesConnected() const;
  bool areLocationsConsistent() const;
  void dumpCurves(ADumpContext& context) const;
  void dumpIntervals(ADumpContext& context) const;

  LoopType m_type = NotSetYet;
  double m_degenPoint[3] = {0, 0, 0};
  OwnerArr<GCurve> m_curves;
  Arr<PolycurveParam> m_divParams;    // raw, along the chain, from its start to its end
  Arr<IntervalLocation> m_locations;  // between one of them and the next
};
