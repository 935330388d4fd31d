// The edges in which a plane cut meets one face.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

class CutWithPlaneOptions;

// Makes the section edges of a face of the new geometry, the copy of the one that is cut, from the cut points of its loops.
// sectionPoints: others that the caller knows, as at the apex of a cone. The inner vertices are points inside the face with a
// direction each; where no section edge passes through one, a closed section starts and ends there.
//
// After a failure newEdges holds what was made so far, for the caller to remove.
Err makeCrossSectionEdgesForFace(Face* face, Arr<CutPoint>* cutPoints, PlaneCutContext* ctx,
                                 Arr<UVCutPoint>* sectionPoints, Arr<Edge*>* newEdges, Arr<double[2]>* innerUVs,
                                 Arr<double[2]>* innerDirs, CutWithPlaneOptions const* options);

// Orders the points along the section line, pairs them and appends an edge for each pair. Same failures.
Err makeCrossSectionEdges(Face* face, Arr<UVCutPoint>* points, PlaneCutContext* ctx, Arr<Edge*>* newEdges,
                          CutWithPlaneOptions const* options);

// Whether the section of the face has to be followed from point to point, whatever lies at the sides of the face.
bool isSectionTraced(Face const* face, XYZ const& planeNormal);

// The order along the section line. Keys that differ by no more than the tolerance are equal; then the other key counts. With a
// tolerance this is no strict order: sort by stableInsertionSort.
class UVCutPointLess {
 public:
  explicit UVCutPointLess(double tol) : m_tol(tol) {}
  bool operator()(UVCutPoint const& a, UVCutPoint const& b) const;

 private:
  double m_tol;
};

// The first end that lies, on the surface of side 0, within the vertex tolerance of the start. ERR_FAILURE and -1: none.
Err findCoincidentEndPnt(Arr<EdgePntVec> const& ends, EdgePntVec const& start, Surface const* surface,
                         TessEpsCntrl const& tolerances, int* index);
