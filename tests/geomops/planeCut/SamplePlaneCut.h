// Single steps of a plane cut.
#pragma once

#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/planeCut/PlaneCutContext.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// Cuts parts of a body, without generators. What lies against the normal is kept.
struct SamplePlaneCut {
  SamplePlaneCut(Geometry const& body, XYZ const& normal, XYZ const& origin);

  // The edges of the face, loop after loop; appends their cut points and new edges.
  void cutEdges(Face const* face, Arr<CutPoint>* cutPoints, Arr<Edge*>* newEdges = nullptr);
  // Up to the section edges of the face.
  Err cutFace(Face const* face, Arr<Edge*>* sectionEdges);

  Owner<Geometry> m_result;
  PlaneCutContext m_ctx;
  CutWithPlaneOptions m_options;
};
