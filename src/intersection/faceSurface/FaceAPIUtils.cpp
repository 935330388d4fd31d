/*
 * Carries out the public face operations on the module's own face type. Each entry point first
 * converts its arguments with getModuleFace, passing its own id so that an exception names the
 * operation that was called, and only then computes. The two intersection operations share
 * intersectFaces and differ in whether the caller receives the curve.
 */
#include "intersection/faceSurface/FaceAPIUtils.h"

#include "basalt/diagnostics/ImplementationId.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/faceSurface/FaceXFaceToCurve.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceAPI";

static Face const* getModuleFace(GFace const* face, FunctionId const& caller) {
  // Null is refused just as a face of another kind is, so the cast below is reached only by a real
  // Face.
  if (!face || !face->isKindOf(Face::s_GetARunTimeClass()))
    throw InternalException(caller, "Unable to get a Face* from the input GFace*");
  return static_cast<Face const*>(face);
}

static FaceIntersectionFaceResult::Enum intersectFaces(Face const* a, Face const* b, Owner<GCurve>* curve) {
  bool confirmed;
  // Only a zero code counts as Intersecting. The call fills confirmed, but it isn't passed on.
  return faceXFaceToCurve(a, b, curve, &confirmed) ? FaceIntersectionFaceResult::NonIntersecting
                                                   : FaceIntersectionFaceResult::Intersecting;
}

FaceIntersectionFaceResult::Enum FaceAPIUtils::FaceXFaceIntersect_(GFace const* a, GFace const* b) {
  FunctionId const id = getImplementationId(A_SOURCE);
  Face const *const face1 = getModuleFace(a, id), *const face2 = getModuleFace(b, id);
  Owner<GCurve> curve;
  return intersectFaces(face1, face2, &curve);
}

FaceIntersectionFaceResult::Enum FaceAPIUtils::FaceXFaceIntersectWithResult_(GFace const* a, GFace const* b,
                                                                             Owner<GCurve>* curve) {
  FunctionId const id = getImplementationId(A_SOURCE);
  Face const *const face1 = getModuleFace(a, id), *const face2 = getModuleFace(b, id);
  return intersectFaces(face1, face2, curve);
}

OwnerArr<CurveLoop> FaceAPIUtils::GetFaceEdgesAsCurveLoops_(GFace const* face) {
  return getModuleFace(face, getImplementationId(A_SOURCE))->getEdgeLoopsAsCurveLoops();
}
