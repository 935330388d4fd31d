// The boundary of a face redrawn with curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class CurveLoop;
class Edge;
class Face;
class FaceComponents;
class Geometry;
class TessEpsCntrl;

// Open loops of curves run over the face from boundary to boundary, and may leave it. They divide it, and what lies outside,
// into regions; one side of the curve with orientedCurveTag is kept, and from there every second region. Of a hole that curves
// divide, only the part on the chosen side of that curve stays open: curves over other holes close them. A failure leaves the
// face as it was. 7: a loop is closed, or the loops end on several pieces of the face.
//   alongOrientedCurve: the region is kept whose boundary runs in the direction of the curve, else the other one
//   ppFace: takes the edited face, which unless editInPlace is set is a copy. That belongs to the caller, also after a
//     failure.
//   copyIntoGeometry: the edges of the copy belong to the geometry; else they are the caller's too, and the geometry stays as
//     it was
//   copyTagOnEdgeSplit: the pieces of divided boundary edges keep the tag
//   pNewEdgeTags: takes each new edge that stays with the tag of its curve; may be null
//   pRemovedEdges: takes the old edges that have left the face, now invisible, but not those that went with a removed
//     region; may be null
//   gStyleId: the graphics style of new edges; unless useGStyleForAll is set, only where the old boundary had several
//   pNewBoundaryEdges: is given, besides what it holds, the new edges of the face; may be null
//   strictChecks: new edges along the boundary are a failure
Err editFaceBoundaryWithCurveLoops(Face* pFace, OwnerArr<CurveLoop> const& curveLoops, int orientedCurveTag,
                                   bool alongOrientedCurve, Geometry* pGeom, Face** ppFace, bool editInPlace,
                                   bool copyIntoGeometry, bool copyTagOnEdgeSplit,
                                   crs::Set<std::pair<Edge*, int>>* pNewEdgeTags, crs::Set<Edge*>* pRemovedEdges,
                                   ElementId gStyleId, bool useGStyleForAll, crs::Set<Edge*>* pNewBoundaryEdges,
                                   bool strictChecks);

// The same in place, for loops known to be open and the one among them that has the oriented curve.
Err editFaceBoundaryWithOpenCurveLoops(Face* pFace, Geometry* pGeom, Arr<CurveLoop*> const* openLoops,
                                       CurveLoop const* orientedLoop, bool alongOrientedCurve,
                                       FaceComponents* components, crs::Set<std::pair<Edge*, int>>* pNewEdgeTags,
                                       crs::Set<Edge*>* pRemovedEdges, bool copyTagOnEdgeSplit, ElementId gStyleId,
                                       bool useGStyleForAll, crs::Set<Edge*>* pNewBoundaryEdges, bool strictChecks);

// Whether both ends of the loop lie on the boundary of the face; endsOnFace has a flag for its start and one for its end.
bool endOfCurveLoopLieOnFace(Face const* face, CurveLoop const* loop, TessEpsCntrl const& tols, bool* endsOnFace);
