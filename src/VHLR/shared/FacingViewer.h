// Which way faces are turned.
#pragma once

#include "basalt/geometry/Trf.h"

class Face;
class GEdge;

enum FacingViewer : int { FACES_VIEWER = 0, FACES_EDGE_ON = 1, FACES_AWAY = 2 };

// At a point of the face. Where it is seen edge-on, the surface a little way along uvDir decides.
int classifyFaceFacingViewer(Face const* face, double const toViewer[3], double const uv[2], double const uvDir[2]);

// How many of the edge's two faces don't face the viewer beside parameter t: 1 is a silhouette, also where a two-sided
// shell folds back, and the answer for an edge with one face. eyeTrf takes the model to view coordinates, viewRotation
// turns directions back.
int countFacesNotFacingViewerAtEdgeParam(GEdge const* edge, Trf const& eyeTrf, Trf const& viewRotation, double t,
                                         bool isPerspective);

// Brings each periodic coordinate into the period around the middle of the face.
void putUvIntoSurfacePeriod(Face const* face, double uv[2]);
