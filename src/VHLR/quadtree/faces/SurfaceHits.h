// Where lines meet surfaces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class GLine;
class Surface;

// The points at which a line meets a surface. One object for many lines needs no new memory.
struct SurfaceHits {
  Arr<double[2]> m_uvs;
  Arr<double> m_params;  // on the line
  Arr<double[3]> m_pnts;

  int size() const { return m_params.size(); }
  // False: there are none, or the line lies in the surface.
  bool find(Surface const* surface, GLine const& line, bool bounded, bool normalized);
  // Of a segment too short for a line: those of its ends that lie on the surface, at 0 and 1.
  bool findEnds(Surface const* surface, double const start[3], double const end[3], double tol);
};

// The first hit of the unbounded line with the face's surface whose normal agrees with `towards`, or disagrees if flip is
// set. uv may be null. ERR_FAILURE: none.
Err findNearestSurfaceHit(double const pnt[3], double const dir[3], double hit[3], double* uv, Face const* face,
                          double const towards[3], bool flip);

// Appends the parameters at which a polyline meets a plane. A last point on the plane doesn't count.
void findPlaneCrossings(Arr<double[3]> const& pnts, double const planePnt[3], double const planeNormal[3],
                        Arr<double>& params);
