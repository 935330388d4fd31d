// A square parameter domain over a region of a surface that is no parameter rectangle.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Objects.h"

class ADumpContext;
class GCurve;
class Geometry;
class GNode;
class Surface;

// Belongs to a quilt patch, which hands in its surface, the seed, with every call. Coordinates (a, b) run over the unit square.
class SurfaceAdapter : public AObject {
 public:
  A_RUNTIME(SurfaceAdapter, AObject)

  enum SingularityType : int {
    NOT_SINGULAR = 0,
    POINT_SINGULARITY = 1,   // a whole side of the square maps to one point
    SEGMENT_SINGULARITY = 2  // a corner of the square maps to a whole segment
  };

  SurfaceAdapter() = default;
  ~SurfaceAdapter() override;

  virtual SurfaceAdapter* copy() const = 0;  // the caller owns it
  virtual int getTotalSingulNumber(SingularityType type) const = 0;

  // ERR_SINGULAR: the place is singular, and the point is given all the same. Outputs behind the point may be null; the index
  // tells the singular places apart, -1 is none.
  virtual Err evaluateUVa(Surface const* seed, double const* uv, double* pnt, double* normal, SingularityType* type,
                          int* index) const = 0;
  // The coordinates of the nearest point and that point; one of the two may be null, and so may the other outputs.
  // ERR_SINGULAR as above, ERR_NO_SINGLE_POINT on the segment that a corner maps to, ERR_OUTSIDE outside the region.
  virtual Err projectPntToSurf(Surface const* seed, double const* pnt, double* uv, double* pntOnSurf, double* dist,
                               SingularityType* type, int* index) const = 0;
  // The image of the segment on which coordinate idx runs from t0 to t1.
  virtual Err createIsoparametricCurve(Surface const* seed, int idx, double t0, double t1, double value,
                                       Owner<GCurve>* curve, bool exactOnly) const = 0;
  // The same on the line a·u + b·v + c = 0.
  virtual Err createLinearParametricCurve(Surface const* seed, int idx, double t0, double t1, double a, double b,
                                          double c, Owner<GCurve>* curve, bool exactOnly) const = 0;

  virtual void dumpSurfaceAdapter(ADumpContext& context, Surface const* seed) const = 0;
  // Boundary curves and a face for a box of the square; hist0 and hist2 go into the face's history key. Either of the
  // geometry and the node array may be null.
  virtual Err generateDebugGraphicsForFaces(Surface const* seed, double const (*envelope)[2], int hist0, int hist2,
                                            Geometry* geometry, OwnerArr<GNode>* nodes) const = 0;
};
