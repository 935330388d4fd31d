// A loop, or an open chain, of curves on a surface quilt.
#pragma once

#include <utility>

#include "basalt/Containers.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/PolycurveFunctions.h"

class ADumpContext;
class QuiltPatchCurve;
class SurfaceQuilt;

// From the end of a curve to the start of the next.
double getGapBetween(GCurve const& before, GCurve const& after);

// Knows the patch of each curve: its column and row, or (-1, -1) for a curve on the quilt's seed surface or on no known patch.
// A place on the loop is a curve and a parameter on it, raw or, where `normalized` says so, from 0 to 1.
class SurfaceQuiltLoop {
 public:
  class PolycurveForPartitioning;

  SurfaceQuiltLoop() = default;  // closed
  SurfaceQuiltLoop(SurfaceQuiltLoop&& other) noexcept;
  SurfaceQuiltLoop& operator=(SurfaceQuiltLoop&& other) noexcept;
  ~SurfaceQuiltLoop();

  bool isOpen() const { return m_open; }
  OwnerArr<GCurve> const& getCurves() const { return m_curves; }
  OwnerArr<GCurve>& getCurvesFW() { return m_curves; }
  Arr<std::pair<int, int>> const& getLoopPatchIdxs() const { return m_loopPatchIdxs; }

  void clear();  // leaves it open
  // These take the curves out of their arguments.
  void set(Owner<GCurve>& curve, bool open);
  void set(OwnerArr<QuiltPatchCurve>& curves, bool open);
  Err set(SurfaceQuiltLoop* before, OwnerArr<GCurve>& middle, SurfaceQuiltLoop* after, bool open,
          Arr<std::pair<int, int>>* middleIdxs);
  void flip();

  // Copies are appended to whichever array is given.
  Err copyInterval(bool normalized, PolycurveParam start, PolycurveParam end, OwnerArr<GNode>* nodes,
                   OwnerArr<GCurve>* curves) const;
  Err copyWhole(OwnerArr<GNode>* nodes) const;
  Err makePolycurve(Arr<GCurve const*>& out) const;
  Err makeOpenedPolycurveForInterval(PolycurveParam start, PolycurveParam end, PolycurveForPartitioning& out) const;

  Err evaluate(bool normalized, PolycurveParam p, double* pnt) const;
  Err evaluateWithUv(bool normalized, PolycurveParam p, double* pnt, double* uv, SurfaceQuilt const* quilt,
                     bool useBaseColumn, double tol, OwnerArr<GNode>* dbg) const;
  Err findQuiltUVforPointOnLoop(SurfaceQuilt const* quilt, PolycurveParam const& p, double* uv, double tol,
                                double const* pnt, OwnerArr<GNode>* dbg) const;
  Err projectPointOnLoop(double const* pnt, double* projPnt, PolycurveParam& param, double* dist, int patchU,
                         int patchV, SurfaceQuilt const* quilt) const;
  Err bruteForceFindClosestPoint(double const* pnt, int samples, PolycurveParam& param, double& dist) const;
  Err equipartitionInParametricSpace(PolycurveParam start, PolycurveParam end, int n, Arr<PolycurveParam>& out) const;

  // Whether the interval lies on the loop. Pieces without length are taken off its ends. The flags may be null.
  bool validateAndTightenInterval(bool normalized, PolycurveParam& start, PolycurveParam& end, bool* collapsed,
                                  bool* moved) const;

  // Every crossing with another loop, ordered along this one; the second place is on the other. Only curves on the same patch
  // are compared.
  Err findIntersectionsWith(bool normalized, SurfaceQuiltLoop const* other,
                            Arr<std::pair<PolycurveParam, PolycurveParam>>& out) const;

  // The following three walk along intervals, forward from the start or backward from the end. `mode` must be true.

  // The first place on the interval that lies within tol of the point, or the index -1. ERR_SINGULAR: the interval is one
  // place, and `found` is set if that is the point's. The patch is of no account.
  Err findFirstPntOn(bool normalized, PolycurveParam start, PolycurveParam end, bool forward, double const* pnt,
                     PolycurveParam& found, int patchU, int patchV, bool mode, double tol) const;
  // Where the walk along each interval first meets the other one. Status 0: nowhere, 1: in one point, 2: in two. With
  // pairedResult both places are those of the first crossing along A. ERR_SINGULAR: an interval is one place.
  static Err findFirstIntersections(bool normalized, SurfaceQuiltLoop const* loopA, PolycurveParam startA,
                                    PolycurveParam endA, bool forwardA, SurfaceQuiltLoop const* loopB,
                                    PolycurveParam startB, PolycurveParam endB, bool forwardB, int& status,
                                    double* pntA, PolycurveParam& foundA, double* pntB, PolycurveParam& foundB,
                                    bool mode, bool pairedResult, double tol);

  enum TwoLoopInterStatus : int { NoIntersection = 0, EntryOnly = 1, EntryAndExit = 3 };

  // Where a ray, an interval of another loop, first meets this interval, and the place at the distance tol before it meets it
  // again. Raw parameters only.
  Err intersectIntervalWithRay(bool normalized, PolycurveParam start, PolycurveParam end, SurfaceQuiltLoop const* ray,
                               bool rayNormalized, PolycurveParam rayStart, PolycurveParam rayEnd, bool rayForward,
                               TwoLoopInterStatus& status, double* pnt, PolycurveParam& entryOnLoop,
                               PolycurveParam& entryOnRay, PolycurveParam& exitOnRay, bool mode, double tol) const;

  void dump(ADumpContext& context, SurfaceQuilt const* quilt, bool full) const;
  static void dumpCurveCurveIntersections(ADumpContext& context, SurfaceQuiltLoop const* one,
                                          SurfaceQuiltLoop const* two);

 private:
  friend class SurfaceQuilt;
  friend class SurfaceQuiltIntersector;

  static constexpr std::pair<int, int> NO_PATCH{-1, -1};

  GCurve const* getCurve(int i) const { return i >= 0 && i < m_curves.size() ? m_curves[i] : nullptr; }
  std::pair<int, int> getPatchIdxs(int i) const { return i < m_loopPatchIdxs.size() ? m_loopPatchIdxs[i] : NO_PATCH; }
  bool isOnPatch(int i, int patchU, int patchV, SurfaceQuilt const* quilt) const;
  void removeRepeats(bool normalized, Arr<std::pair<PolycurveParam, PolycurveParam>>& crossings) const;
  PolycurveParam moveOffJunction(bool normalized, bool forward, PolycurveParam p) const;
  PolycurveParam pullBackExit(PolycurveParam entry, PolycurveParam exit, bool forward, double tol) const;
  Err meetCollapsedInterval(PolycurveParam start, PolycurveParam end, bool isCollapsed, SurfaceQuiltLoop const& ray,
                            PolycurveParam rayStart, PolycurveParam rayEnd, bool isRayCollapsed, double* pnt,
                            PolycurveParam& entryOnLoop, PolycurveParam& entryOnRay) const;
  void append(Owner<GCurve> curve, std::pair<int, int> patchIdxs);
  void takeCurves(SurfaceQuiltLoop& other);

  bool m_open = false;
  OwnerArr<GCurve> m_curves;
  Arr<std::pair<int, int>> m_loopPatchIdxs;  // as many as curves
};

// An interval of a loop as a chain that knows where each piece comes from. The pieces lie in the loop, except where the
// interval begins and ends on one curve: then the first and the last are copies of its parts.
class SurfaceQuiltLoop::PolycurveForPartitioning {
 public:
  PolycurveForPartitioning() = default;
  PolycurveForPartitioning(PolycurveForPartitioning&& other) noexcept;
  PolycurveForPartitioning& operator=(PolycurveForPartitioning&& other) noexcept;
  ~PolycurveForPartitioning();

  Arr<GCurve const*> const& getCurves() const { return m_curves; }
  Arr<int> const& getOrigIdxs() const { return m_origIdxs; }
  PolycurveParam const& getEndParam(int which) const { return m_endParams[which == 0 ? 0 : 1]; }
  void clear();
  Err findNormalLoopParam(PolycurveParam onPolycurve, PolycurveParam& onLoop) const;
  void dump(ADumpContext& context, bool full) const;

 private:
  friend class SurfaceQuiltLoop;

  Arr<GCurve const*> m_curves;
  Arr<int> m_origIdxs;
  Owner<GCurve> m_oFirstPiece;
  Owner<GCurve> m_oLastPiece;
  GCurve const* m_pSplitCurve = nullptr;
  PolycurveParam m_endParams[2];
};
