// What a plane cut has made of one edge.
#pragma once

#include "basalt/Containers.h"
#include "geomops/planeCut/CutPoint.h"

// Where an edge touches the plane, and with it the section of a face beside it. Sections meet edges and each other in vertices
// only, so that they get one there.
struct TouchedPlace {
  double param;
  EdgePnt pnt;
  bool isPassed[2];   // by the section of the face on that side
  int cutPoint = -1;  // the first of two in the record, between which the kept edge is divided; -1: the edge isn't kept

  bool dividesEdge() const { return cutPoint >= 0; }
};

// An edge is cut once, when the first of its faces comes to it. Nothing set: the edge lies on the side that goes.
class EdgeRec {
 public:
  Edge* m_pNewEdge = nullptr;  // stands for the whole edge, which then has no cut points
  bool m_inCutPlane = false;
  Arr<CutPoint> m_cutPoints;  // of the kept pieces, along the edge
  Arr<TouchedPlace> m_touchedPlaces;
  bool m_startOnCutPlane = false;  // where a kept piece starts; both in stored order
  bool m_endOnCutPlane = false;

  bool hasCutPoints() const { return !m_cutPoints.empty(); }
  void addCutPoint(Edge* piece, int end);
  // Adds to the cut points of the face, not to the record.
  void addCutPointForEdgeInCutPlane(Face const* oldFace, Edge* edgeInCutPlane, int end, int segEnd,
                                    Arr<CutPoint>* faceCutPoints) const;
  void setNewEdge(Edge* edge);
  // Appends the edges of the new geometry that stand for this one, as far as they have a part in the section of a face.
  void collectNewEdges(Arr<Edge*>* edges) const;
};
