/*
 * Allocates the engine's line and face objects and numbers them within their instance. Lines and
 * faces draw from two separate counters kept on the instance, so a line and a face may have the
 * same number. Numbers follow the order of the calls, so the same nodes collected again in the
 * same order, on fresh counters, get the same numbers.
 */
#include "VHLR/quadtree/objects/MakeObjects.h"

#include "VHLR/quadtree/objects/GInstanceVHLR.h"
#include "basalt/diagnostics/Reports.h"

// The old count is the index: the first line gets 0, the next 1, and the counter ends as the
// number of lines made. Without an instance there is no counter, and the index is -1.
static int takeLineIndex(GInstanceVHLR* instance) { return instance ? instance->m_numLines++ : -1; }
static int takeFaceIndex(GInstanceVHLR* instance) { return instance ? instance->m_numFaces++ : -1; }

Owner<FaceFaceVHLR> createFaceFaceVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, Face* face,
                                       Geometry* geom) {
  return Owner<FaceFaceVHLR>(new FaceFaceVHLR(instance, context, takeFaceIndex(instance), face, geom));
}

Owner<FacetFaceVHLR> createFacetFaceVHLR(GInstanceVHLR* instance, GPolyMesh* mesh) {
  return Owner<FacetFaceVHLR>(new FacetFaceVHLR(instance, takeFaceIndex(instance), mesh));
}

Owner<TextFaceVHLR> createTextFaceVHLR(GInstanceVHLR* instance, GText* text) {
  return Owner<TextFaceVHLR>(new TextFaceVHLR(instance, takeFaceIndex(instance), text));
}

Owner<GTagFaceVHLR> createGTagFaceVHLR(GInstanceVHLR* instance, GGTag* tag) {
  return Owner<GTagFaceVHLR>(new GTagFaceVHLR(instance, takeFaceIndex(instance), tag));
}

Owner<EdgeVHLR> createEdgeVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, FaceVHLR* ownerFace, Edge* edge,
                               Geometry* geom) {
  return Owner<EdgeVHLR>(new EdgeVHLR(instance, context, takeLineIndex(instance), ownerFace, edge, geom));
}

Owner<FacetEdgeVHLR> createFacetEdgeVHLR(GInstanceVHLR* instance, FaceVHLR* ownerFace, int vertex0, int vertex1,
                                         SharedMeshVHLR* mesh) {
  return Owner<FacetEdgeVHLR>(new FacetEdgeVHLR(instance, takeLineIndex(instance), ownerFace, vertex0, vertex1, mesh));
}

Owner<GCurveVHLR> createGCurveVHLR(GInstanceVHLR* instance, FaceVHLR* ownerFace, GCurve* curve, GGroup* parent) {
  return Owner<GCurveVHLR>(new GCurveVHLR(instance, takeLineIndex(instance), ownerFace, curve, parent));
}

Owner<GPolyLineVHLR> createGPolyLineVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, FaceVHLR* ownerFace,
                                         GPolyLine* polyline, GGroup* parent) {
  return Owner<GPolyLineVHLR>(
      new GPolyLineVHLR(instance, context, takeLineIndex(instance), ownerFace, polyline, parent));
}

// The run-time class test must come before the static casts, which check nothing themselves. The
// node must not be null.
Owner<LineVHLR> createFromGCurveOrGPoly(GInstanceVHLR* instance, FaceVHLR* ownerFace, GNode* node, GGroup* parent) {
  if (node->isKindOf(GCurve::s_GetARunTimeClass()))
    return createGCurveVHLR(instance, ownerFace, static_cast<GCurve*>(node), parent);
  // A polyline made here has its own instance as the context too.
  if (node->isKindOf(GPolyLine::s_GetARunTimeClass()))
    return createGPolyLineVHLR(instance, instance, ownerFace, static_cast<GPolyLine*>(node), parent);
  dbgCrash("%s at line %d of %s\n", "Bad call to createFromGCurveOrGPoly()", __LINE__, "VHLR\\VHLRwrap");
  return {};
}
