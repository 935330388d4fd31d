#include "VHLR/silhouettes/RevolvedFaceSilhouettes.h"

#include "VHLR/silhouettes/ComputeSilhouettes.h"
#include "VHLR/silhouettes/MakeSilhouette.h"
#include "VHLR/silhouettes/RevolvedInflectionEdges.h"
#include "VHLR/silhouettes/SilhouetteFuncOnFace.h"
#include "VHLR/silhouettes/SilhouetteLineSolution.h"
#include "VHLR/silhouettes/TorusSilhouetteGeometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceSilhouettes";

void computeOrthoLineSilhouettes(Face const* face, SilhouetteViewInfo const& view, bool convexOnly,
                                 OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges, Arr<double>* params,
                                 Arr<Arr<double[2]>>* uvLoops) {
  SilFuncOnFaceForLineInOrthoView const function(face, view.viewDir);
  silhouetteLineSolution(function, face, view.viewDir, /*eye=*/nullptr, convexOnly, polylines, edges, params, uvLoops);
}

namespace {

struct SilhouetteOutputs {
  OwnerArr<GPolyLine>* polylines;
  Arr<GEdge*>* edges;
  Arr<double>* params;
  Arr<Arr<double[2]>>* uvLoops;

  void clear() const {
    polylines->clear();
    if (edges) edges->clear();
    if (params) params->clear();
    if (uvLoops) uvLoops->clear();
  }
};

// --- Tori

// Whether the width of the tube can be made out on the display, where rounding up to a whole dot counts.
bool isTubeVisible(SilhouetteViewInfo const& view, double minorRadius) {
  if (!view.viewDependentDetail) return true;
  XYZ const across = getOrientedOrthoVecFrom(view.viewDir);
  double const width = view.getDisplayDistance(XYZ(), across * (2 * minorRadius));
  double const wholeDots = std::ceil(width);
  return view.minDisplayDistance <= width || (wholeDots >= view.minDisplayDistance && wholeDots <= width + DOUBLE_EPS);
}

bool computeTorusSilhouettes(Face const* face, SilhouetteViewInfo const& view, XYZ const& viewVec, GArc const* arc,
                             SilhouetteOutputs const& out) {
  double major = 0, minor = 0;
  (void)surfaceCast<SurfRev>(face->getSurface())->getTorusRadii(&major, &minor);
  auto const trace = [&](SilhouetteGeometry const& geom) {
    if (!geom.isConstructedOk()) return false;
    Arr<GEdge*> edges;  // both kinds of silhouettes cut some
    Arr<double> params;
    if (makeSilhouette(geom, face, out.polylines, &edges, &params, out.uvLoops)) {
      out.clear();
      return false;
    }
    if (out.edges) out.edges->appendAll(edges);
    if (out.params) out.params->appendAll(params);
    return true;
  };
  if (std::abs(viewVec.z) >= TENTH_DEGREE) {
    return trace(TorusSilhouetteGeometry(face, viewVec, arc, &view, major, minor));
  }
  return (!isTubeVisible(view, minor) ||
          trace(TorusSilhouetteGeometryConstU(face, viewVec, arc, &view, major, minor))) &&
         trace(TorusSilhouetteGeometryConstV(face, viewVec, arc, &view, major, minor));
}

// --- Other profiles

void computeGeneralSilhouettes(Face const* face, SilhouetteViewInfo const& view, SurfRev const* surfRev,
                               GCurve const* profile, SilhouetteOutputs const& out) {
  Arr<Edge*> inflections;
  collectRevolvedInflectionEdges(inflections, face, surfRev, profile);
  (void)computeSilhouettes(face, view, out.polylines, out.edges, out.params, out.uvLoops, &inflections);
  for (int i = out.edges ? out.edges->size() - 1 : -1; i >= 0; --i) {
    if (std::find(inflections.begin(), inflections.end(), (*out.edges)[i]) == inflections.end()) continue;
    out.edges->remove(i);
    if (out.params && i < out.params->size()) out.params->remove(i);
  }
  for (Edge* edge : inflections) delete edge;
}

}

bool computeRevolvedFaceSilhouettes(Face const* face, SilhouetteViewInfo const& view, OwnerArr<GPolyLine>* polylines,
                                    Arr<GEdge*>* edges, Arr<double>* params, Arr<Arr<double[2]>>* uvLoops) {
  auto const* const surfRev = surfaceCast<SurfRev>(face->getSurface());
  Trf toCanonical;
  if (!surfRev || surfRev->getTrfToCanonical(&toCanonical)) {
    A_WARN(5, "SurfRev::getTrfToCanonical failed; silhouette edges may be incorrect.");
    toCanonical.identity();
  }
  XYZ viewVec;
  toCanonical.transformVector(view.viewDir, viewVec);
  Owner<GCurve> profile;
  if (surfRev) surfRev->getProfileCurveInSurfRevXYZ(&profile);
  if (!profile) {
    return A_FAIL(false, 5, "Face::computeSilhouetteEdges; function needs error return.");
  }

  SilhouetteOutputs const out{polylines, edges, params, uvLoops};
  switch (profile->curveType()) {
    case GCT_LINE:
      computeOrthoLineSilhouettes(face, view, view.convexOnly, polylines, edges, params, uvLoops);
      return true;
    case GCT_ARC:
      if (!profile->isKindOf(GArc::s_GetARunTimeClass())) return A_FAIL(false, 8, "curveType() may be mistaken.");
      return computeTorusSilhouettes(face, view, viewVec, static_cast<GArc const*>(profile.get()), out);
    default:
      computeGeneralSilhouettes(face, view, surfRev, profile.get(), out);
      return true;
  }
}
