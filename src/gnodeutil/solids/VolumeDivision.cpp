#include "gnodeutil/solids/VolumeDivision.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanSolids.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/shells/GeometryServices.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "MockUtils";

static void discard(Owner<Geometry>& geom) {
  if (geom) geom->removeAll();
  geom.reset();
}

// Parts that are discarded take tags out of the generator's table that the geometry has too.
static void putInTable(Geometry& geom) {
  if (GeomGenerator* const generator = geom.getCurGeomGenerator())
    if (GeomTable* const table = generator->getGeomTableForWrite()) geom.putGeomInTable(table);
}

static void replaceContent(Geometry& geom, Geometry& part) {
  geom.removeAll();
  geom.transferContent(&part);
  putInTable(geom);
}

// --- By a plane

// Whether an edge goes behind the plane by more than the tolerance.
static bool reachesBehind(Geometry const& geom, Plane const& plane) {
  XYZ const origin = plane.getOrigin(), normal = plane.getNorm();
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  Arr<double[3]> pnts;
  return std::any_of(edges.begin(), edges.end(), [&](Edge const* edge) {
    return !edge->evaluatePnts(&pnts) && std::any_of(pnts.begin(), pnts.end(), [&](double const* pnt) {
      return vecDot(normal, XYZ(pnt) - origin) < -geom.getVertexTol();
    });
  });
}

static void tagCutFace(Geometry const& geom, Face& cutFace, int extraKey) {
  if (cutFace.getTag() != -1) A_WARN(8, "Very, very strange");
  if (GeomGenerator* const generator = geom.getCurGeomGenerator())
    cutFace.setTag(generator->updateForFace(&cutFace, FaceHist(CutPlaneFace, 1, extraKey)));
}

Err MockVolDiv_splitGeometryWithPlaneInPlace(Geometry* geom, Owner<Geometry>& cutOff, int& status, Face** cutFace,
                                             Face** cutOffFace, Plane const& plane,
                                             CutWithPlaneOptions const& options) {
  discard(cutOff);
  status = 0;
  if (cutFace) *cutFace = nullptr;
  if (cutOffFace) *cutOffFace = nullptr;
  if (!geom) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");

  CutWithPlaneOptions partOptions = options;
  partOptions.setCreateNewFaceHistories(true);
  bool isUncut = false;
  Face* otherFace = nullptr;
  Plane const reversed(-plane.getNorm(), plane.getOrigin());
  cutOff.reset(geom->cutWithPlane(reversed, partOptions, &isUncut, &otherFace));
  // A cut that fails, as one does close to a tangent plane, doesn't tell on which side the geometry is.
  auto const leaveWhole = [&](int missStatus) {
    discard(cutOff);
    putInTable(*geom);
    bool const isBehind = reachesBehind(*geom, plane), isInFront = reachesBehind(*geom, reversed);
    if (isBehind && isInFront) return ERR_FAILURE;
    status = isBehind ? -1 : isInFront ? 1 : missStatus;
    return ERR_SUCCESS;
  };
  if (isUncut) return leaveWhole(-1);
  if (!cutOff || geomIsEmpty(cutOff.get())) return leaveWhole(1);

  partOptions.setCreateNewFaceHistories(false);
  Face* keptFace = nullptr;
  Owner<Geometry> kept(geom->cutWithPlane(plane, partOptions, &isUncut, &keptFace));
  if (!kept) return leaveWhole(isUncut ? 1 : -1);
  replaceContent(*geom, *kept);
  if (keptFace && !options.getWantASolid()) {
    geom->removeFace(keptFace, /*makeInactive=*/false);
    keptFace = nullptr;
  }
  if (keptFace) tagCutFace(*geom, *keptFace, options.getExtraKey());
  if (cutFace) *cutFace = keptFace;
  if (cutOffFace) *cutOffFace = otherFace;
  return ERR_SUCCESS;
}

// --- By a solid

static Err cutCopy(Geometry* copy, Geometry const* cutter, BooleanType type) {
  if (!copy) return ERR_FAILURE;
  return booleanSolidsCopySecondOperand(copy, cutter, type, BooleanOptionsCopy(), /*bGeom0Inverted=*/false,
                                        /*bGeom1Inverted=*/false);
}

Err MockVolDiv_splitGeometryWithSolidInPlace(Geometry const* cutter, Geometry* geom, Owner<Geometry>& outside,
                                             int& status) {
  discard(outside);
  status = 0;
  if (!cutter || !geom) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");

  GeomGenerator* const generator = geom->getCurGeomGenerator();
  outside.reset(geom->copy(generator, /*duplicateTags=*/!generator, /*onlyActive=*/true, /*extraKey=*/-1));
  Err err = cutCopy(outside.get(), cutter, BtDifference);
  Owner<Geometry> inside;
  if (!err && geomIsEmpty(outside.get())) {
    status = 1;
  } else if (!err) {
    // What stays keeps its tags.
    inside.reset(geom->copy(/*generator=*/nullptr, /*duplicateTags=*/true, /*onlyActive=*/true, /*extraKey=*/-1));
    if (inside) inside->setCurGeomGenerator(generator);
    err = cutCopy(inside.get(), cutter, BtIntersect);
    if (!err && geomIsEmpty(inside.get())) status = -1;
  }

  if (!err && status == 0) {
    replaceContent(*geom, *inside);
    return ERR_SUCCESS;
  }
  discard(inside);
  discard(outside);
  putInTable(*geom);
  return err ? ERR_FAILURE : ERR_SUCCESS;
}
