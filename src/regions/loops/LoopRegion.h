// A region of a plane between closed loops of curves.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "curves/loops/CurveLoop.h"
#include "surfaces/analytic/Plane.h"
#include "topology/PntWithinState.h"

class GGroup;

// Loop 0 is the outline, every other one a hole. Seen against the plane's normal the outline runs CLOCKWISE and the holes
// counter-clockwise, so that the region lies to the right of all of them; faces have it the other way round.
//
// Const queries fill caches: one region is not for several threads at a time.
class LoopRegion : public AObject {
  A_RUNTIME(LoopRegion, AObject)

  explicit LoopRegion(Plane const& plane);  // without the plane's own envelope
  explicit LoopRegion(XYZ const& origin = {0, 0, 0}, XYZ const& normal = {0, 0, 1});
  ~LoopRegion() override;

  int numLoops() const { return m_loops.size(); }
  CurveLoop const* getLoop(int i) const { return isLoopIdx(i) ? m_loops[i] : nullptr; }
  CurveLoop* getLoopFW(int i);  // for changing it: the region must be validated anew
  OwnerArr<CurveLoop> const& getAllLoops() const { return m_loops; }
  Plane const& getPlane() const { return m_plane; }
  Envelope const& getEnvelope() const { return m_envlp; }  // of all curves, in the plane's (u, v)

  // --- Edits. None of them looks at the sense of the loops.

  // Puts the curves onto the plane. An open loop is refused; a loop that is refused is deleted.
  Err addLoop(Owner<CurveLoop> loop);
  void removeAllLoops(OwnerArr<CurveLoop>* out);  // null: deletes them
  // The planes' normals must agree.
  void takeOverLoopRegion(LoopRegion* other);
  void calculateEnvelope();

  // Both curves start in one point. The source's curves go in before the target's curve; the source is deleted.
  bool combineLoopIntoLoopAtNarrowPlace(CurveLoop* target, CurveLoop* source, GCurve const* targetCurve,
                                        GCurve const* sourceCurve);
  // Makes a new loop of the curves from the first one up to that before `stop`.
  bool splitLoopAtNarrowPlace(CurveLoop* loop, GCurve const* first, GCurve const* stop);

  // --- Validity

  bool isValid() const;
  // Also puts the outline in front. False when there isn't exactly one.
  bool validateAndNormalizeLoopOrder();
  // Puts the first clockwise loop in front, whatever else is wrong. True when the order changed.
  bool forceCWfirst();

  // --- Points

  void projectPointToUV(XYZ const& pnt, UV& uv) const;
  // By polygons close to the loops. ERR_NOT_APPLICABLE: the region became invalid since they were made.
  Err pntxyzWithinRegion(XYZ const& pnt, double tol, PntWithinState& state) const;
  Err reComputePolygonRegion() const;
  void clearPolygonRegion() const { m_polygonRegions.clear(); }

  void dumpLoopRegion(ADumpContext& context, bool withCurves) const;

 private:
  bool isLoopIdx(int i) const { return i >= 0 && i < m_loops.size(); }
  int findLoop(CurveLoop const* loop) const;
  bool isCCW(int i) const;
  void noteEdit();
  bool acceptAsValid() const;
  Err putCurveOnPlane(CurveLoop& loop, int i);

  OwnerArr<CurveLoop> m_loops;
  mutable Arr<Arr<UV>> m_polygonRegions;  // one for each loop; empty: none made. Not stored
  Plane m_plane;
  Envelope m_envlp;
  mutable bool m_valid = false;  // only while the next one is set
  mutable bool m_validated = false;
};

// Into the group, or without one to the host's debug drawing. A style of -1 is none.
void dbgDrawLoopRegion(LoopRegion const* region, ElementId styleId, GGroup* group);
void dbgDrawLR(LoopRegion const* region);
