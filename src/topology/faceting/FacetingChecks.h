// Checks and figures for developers of the faceting.
#pragma once

#include <initializer_list>

#include "Triangulation/Triangulation.h"
#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class DomainMap;
class Face;
class FacetCntrl;
class FacetedTopology;
class Surface;
struct FacetingInfo;

// All off. To be set in a debugger.
extern bool dbgSkipFaceting;
extern bool dbgValidateFaceBeforeFaceting;
extern bool dbgDisallowBorderlineIntersections;
extern bool dbgPrintUnfaceted;
extern bool dbgGatherTriangulationStatistics;
extern bool dbgCheckFacetTolerance;
extern bool dbgDrawTriangulation;
extern bool dbgDrawRemovedTriangles;
extern bool dbgValidateFacetingResult;

// Shapes of the triangles. The code, a FacetingAlgorithm, is only printed. The histogram counts aspect ratios from 1 on in
// steps of 1; its last entry holds the rest.
Err gatherTriangulationStatistics(FacetedTopology const* topology, int code, Face const* face, bool print,
                                  int* numTriangles, double* averageAspect, double* maximumAspect, Arr<int>* histogram);
void printTriangulationStatistics(int code, int numTriangles, int numPoints, double averageAspect, double maximumAspect,
                                  Arr<int> const& histogram, Face const* face);

// How far the triangles are from the face.
Err facetToleranceCheck(Face const* face, Arr<double[2]> const& uvs, Arr<int[3]> const& triangles,
                        FacetCntrl const& cntrl, bool print, bool oneBased);

Err dbgValidateFaceting(FacetedTopology const* topology, FacetingInfo const* info, bool* isValid);

void printFaceCannotBeFaceted(bool enabled, Face const* face);

// Draws a triangulation on its surface. Without a map it is made in the parameters of the surface.
class FacetDebugDrawer final : public DebugTriangulationDrawer {
 public:
  FacetDebugDrawer(Surface const* surface, DomainMap const* map, Err* err);

  Err debugDrawTriPoint(double const point[2]) const override;
  Err debugDrawTriEdge(double const first[2], double const second[2]) const override;
  Err debugDrawTriangle(double const a[2], double const b[2], double const c[2]) const override;

 private:
  Err findOnSurface(std::initializer_list<double const*> domainPnts, XYZ* pnts) const;

  Surface const* m_pSurface;
  DomainMap const* m_pMap;
  bool m_isValid;
};
