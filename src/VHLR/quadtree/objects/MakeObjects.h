// Makes the engine's objects from the nodes of a representation.
#pragma once

#include "VHLR/quadtree/faces/AnnotationFacesVHLR.h"
#include "VHLR/quadtree/faces/FaceFaceVHLR.h"
#include "VHLR/quadtree/faces/FacetFaceVHLR.h"
#include "VHLR/quadtree/lines/EdgeVHLR.h"
#include "VHLR/quadtree/lines/FacetEdgeVHLR.h"
#include "VHLR/quadtree/lines/GCurveVHLR.h"
#include "VHLR/quadtree/lines/GPolyLineVHLR.h"

// Each object takes the next number of its instance, which may be null. The context is the instance for which the view is
// asked about fillings. Parent groups may be null.
Owner<FaceFaceVHLR> createFaceFaceVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, Face* face,
                                       Geometry* geom);
Owner<FacetFaceVHLR> createFacetFaceVHLR(GInstanceVHLR* instance, GPolyMesh* mesh);
Owner<TextFaceVHLR> createTextFaceVHLR(GInstanceVHLR* instance, GText* text);
Owner<GTagFaceVHLR> createGTagFaceVHLR(GInstanceVHLR* instance, GGTag* tag);
Owner<EdgeVHLR> createEdgeVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, FaceVHLR* ownerFace, Edge* edge,
                               Geometry* geom);
Owner<FacetEdgeVHLR> createFacetEdgeVHLR(GInstanceVHLR* instance, FaceVHLR* ownerFace, int vertex0, int vertex1,
                                         SharedMeshVHLR* mesh);
Owner<GCurveVHLR> createGCurveVHLR(GInstanceVHLR* instance, FaceVHLR* ownerFace, GCurve* curve, GGroup* parent);
Owner<GPolyLineVHLR> createGPolyLineVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, FaceVHLR* ownerFace,
                                         GPolyLine* polyline, GGroup* parent);
// For a curve or a polyline; another node is a broken invariant, and gives null.
Owner<LineVHLR> createFromGCurveOrGPoly(GInstanceVHLR* instance, FaceVHLR* ownerFace, GNode* node, GGroup* parent);
