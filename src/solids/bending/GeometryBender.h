// Bends what was modelled along a straight line onto a curve.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/transports/Transport.h"

class GNodeAttributeSetter;
class GeomHistComputer;
class Geometry;
class Surface;

// Every cross-section of space square to the guide line is carried rigidly to its place along the bending curve: a point of
// the line at a share of its parameter range comes to the point of the curve at the same share of that range. Beyond both
// ends the map goes on.
//
// A section travels in three steps: back to the start of the guide line, by the transform at start onto the start of the
// bending curve, and with the curve's frames to its place.
//
// Parameters are raw ones. Queries fail with a warning unless the bender is constructed. One thread uses a bender at a time.
class GeometryBender {
  A_RUNTIME_PLAIN(GeometryBender)

  // Copies all it is given. The transform at start is a rigid motion of the guide line's start onto that of the curve, with
  // the directions there. ERR_BAD_ARGUMENTS: the inputs don't go together, or the bending curve is closed.
  GeometryBender(GLine const& guideLine, GCurve const& bendingCurve, Trf const& trfAtStart, TessEpsCntrl const& tols,
                 Err* err = nullptr);
  GeometryBender(GeometryBender&&) = default;

  bool constructedOk() const {
    return m_constructedOk && m_oBendingCurve && m_oTransporter;
  }  // no more once moved from
  GLine const& getGuideLine() const { return m_guideLine; }
  GCurve const* getBendingCurve() const { return m_oBendingCurve.get(); }
  Trf const& getTrfAtStart() const { return m_trfAtStart; }
  TessEpsCntrl const& getTessEpsCntrl() const { return m_tessEpsCntrl; }
  Transport const* getTransporter() const;

  Err lineParamToBendingCurveParam(double lineParam, double* curveParam, double* dCurveParam = nullptr) const;
  // What carries the section of the guide line at a parameter, or that through a point, to its place.
  Err getSectionTrfAtLineParam(double lineParam, Trf* sectionTrf) const;
  Err getSectionTrfAtPnt(double const* pnt, Trf* sectionTrf) const;

  // bentPnt may be the array pnt.
  Err mapPoint(double const* pnt, double* bentPnt) const;
  // The derivative is the linear part of the transform, which has no translation.
  Err getBendingMapDeriv(double const* pnt, Trf* deriv, double* bentPnt = nullptr) const;
  // A point with a vector at it. Without bentVec the point alone.
  Err mapPointAndVector(double const* pnt, double const* vec, double* bentPnt, double* bentVec) const;

  // The image of a bounded curve, in its direction. ERR_SINGULAR: it would fold. Exact for lines along the guide line and
  // for curves within one cross-section.
  Err bendCurve(GCurve const* curve, Owner<GCurve>& bentCurve) const;
  // The image of a surface that has an envelope. keepPlanesIfPossible: a plane parallel to that of the bending curve stays
  // one. pBentSurfIsFlipped: whether the new normal is opposite to the image of the old one. ERR_SINGULAR: it would fold.
  Err bendSurface(Surface const* pSurfToBend, Owner<Surface>& bentSurf, bool keepPlanesIfPossible = false,
                  bool* pBentSurfIsFlipped = nullptr) const;
  // Fills the geometry that bentGeom holds with the bent faces and edges of the active faces. It is emptied first, and after
  // a failure. Without a history computer the new elements get keys that name their sources.
  Err bendGeometry(Geometry const* geom, Owner<Geometry>& bentGeom, GeomHistComputer const* histComputer = nullptr,
                   GNodeAttributeSetter const* attrSetter = nullptr) const;

 private:
  GeometryBender() = default;

  Err checkInputs(double eps);

  // The steps of a section's way and their derivatives by the guide line's parameter (lineTrf) and the bending curve's
  // (transportTrf), of which paramScale is the ratio. Each output may be null.
  Err getSectionTrfComponents(double lineParam, double* curveParam, Trf* lineTrf, Trf* transportTrf,
                              double* paramScale = nullptr, Trf* lineTrfDeriv = nullptr,
                              Trf* transportTrfDeriv = nullptr) const;
  Trf getSectionTrfFromComponents(Trf const& lineTrf, Trf const& transportTrf) const;

  // The range of the bending curve, made longer at the ends asked for.
  Err getExtendedBendingCurveParams(bool const extend[2], double params[2]) const;
  Err setAffineSpanOfBendingCurve() const;

  // These three expect a constructed bender, a surface of their kind and an empty holder.
  Err bendSurfacePerpendicularToLine(Surface const& surf, Owner<Surface>& bentSurf) const;
  Err bendSurfaceParallelToLine(Surface const& surf, Owner<Surface>& bentSurf, bool keepPlanesIfPossible,
                                bool* isFlipped) const;
  Err bendSurfaceParallelToOrthoLine(Surface const& surf, Owner<Surface>& bentSurf, bool* isFlipped) const;
  Err approximateBentSurface(Surface const& surf, Owner<Surface>& bentSurf) const;

  Err bendGeometryInternal(Geometry const* srcGeom, Owner<Geometry>& bentGeom, GeomHistComputer const* histComputer,
                           GNodeAttributeSetter const* attrSetter) const;

  double m_guideLineBounds[2] = {0, 0};
  double m_bendingCurveBounds[2] = {0, 0};
  Trf m_trfAtStart;
  TessEpsCntrl m_tessEpsCntrl;
  bool m_constructedOk = false;
  GLine m_guideLine;
  Owner<GCurve> m_oBendingCurve;
  Owner<Transport> m_oTransporter;  // always of the Frenet kind

  // Found when first needed, not stored.
  mutable double m_extendedBendingCurveBounds[2] = {UNSET_DOUBLE, -UNSET_DOUBLE};
  mutable bool m_affineSpanSet = false;
  mutable AffineSpan m_bendingCurveAffineSpan;
};

// The curve's range, longer at both ends by that fraction; a periodic one stays well within a period.
Err computeExtendedCurveBounds(GCurve const* curve, double fraction, double* range);
