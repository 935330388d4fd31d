// Cuts lines to the crop region of the view.
#pragma once

#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/quadtree/lines/LineVHLR.h"
#include "pictor/curves/GCurve.h"

// Marks texts and tags that stick out as done. box holds all the objects; faces may be null. True: anything has changed.
bool clipByCropPlanes(AuxDataVHLR const& view, bool detailLayer, Outline const& box, OwnerArr<LineVHLR>& lines,
                      OwnerArr<FaceVHLR>* faces);
// Moves the pieces on the normal's side of the plane to the lines and destroys the others.
void keepPiecesInsideCropPlane(OwnerArr<LineVHLR>& lines, OwnerArr<LineVHLR>& pieces, double const planePnt[3],
                               double const planeNormal[3]);
bool isTestPointBehindPlane(LineVHLR const& line, double const planePnt[3], double const planeNormal[3]);

// Four lines around the scene, in front of it, with their curves.
void makeSceneFrameLines(Outline const& box, OwnerArr<GCurve>& curves, OwnerArr<LineVHLR>& lines, bool perspective);
