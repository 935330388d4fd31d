// Volume, centroid, area and boxes of whole geometries, summed over their faces.

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/faceting/FaceAreaAndVolume.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

// A point near the faces, from which their shares in the volume are small. The origin when there is none.
static XYZ findReferencePoint(Geometry const& geom) {
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) {
    XYZ pnt;
    if (!it.data()->evaluateAtCenterOfEnvelope(pnt)) return pnt;
  }
  return {};
}

Err Geometry::computeVolume(double* volume, bool allowOpen) const {
  if (!volume) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Geometry::computeVolume.");
  *volume = 0;
  if (!allowOpen && isGeometryOpen()) {
    return A_FAIL(ERR_NOT_APPLICABLE, 5,
                  "Invalid input for Geometry::computeVolume: the geometry is not a solid or a void.");
  }

  XYZ const reference = findReferencePoint(*this);
  double sum = 0;
  for (ConstActiveFaceIter it(this); !it.isDone(); it.increment()) {
    double share;
    if (it.data()->integrateVolume2Form(reference, &share)) return ERR_FAILURE;
    sum += share;
  }
  *volume = sum;
  return ERR_SUCCESS;
}

Err Geometry::computeCentroid(double (&centroid)[3], bool allowOpen) const {
  vecZero(centroid);
  if (!allowOpen && isGeometryOpen()) {
    return A_FAIL(ERR_NOT_APPLICABLE, 5,
                  "Invalid input for Geometry::computeCentroid: the geometry is not a solid or a void.");
  }

  XYZ const reference = findReferencePoint(*this);
  XYZ moment;
  double volume = 0;
  for (ConstActiveFaceIter it(this); !it.isDone(); it.increment()) {
    XYZ part;
    double share;
    if (integrateMoment(*it.data(), reference, &part, &share))
      return A_FAIL(ERR_FAILURE, 5, "Failed to facet face while computing centroid.");
    moment = moment + part;
    volume += share;
  }
  if (std::fabs(volume) <= DOUBLE_EPS) {
    return A_FAIL(ERR_FAILURE, 5,
                  "the signed volume of the solid(or void) is very near zero while computing centroid.");
  }
  vecAdd(reference, moment * (1 / volume), centroid);
  return ERR_SUCCESS;
}

double Geometry::computeTotalArea() const {
  double sum = 0;
  for (ConstActiveFaceIter it(this); !it.isDone(); it.increment())
    sum += it.data()->computeArea(/*allowNegative=*/false);
  return sum;
}

Err Geometry::computeBBoxes(Outline* total, crs::Map<Face const*, Outline>* faceBoxes,
                            crs::Map<Edge const*, Outline>* edgeBoxes, crs::Map<EdgeLoop const*, Outline>* loopBoxes,
                            bool keepEntries) const {
  if (total) total->makeEmpty();
  if (!keepEntries) {
    if (faceBoxes) faceBoxes->clear();
    if (edgeBoxes) edgeBoxes->clear();
    if (loopBoxes) loopBoxes->clear();
  }
  // An edge between two faces is measured once.
  crs::Map<Edge const*, Outline> ownEdgeBoxes;
  if (!edgeBoxes) edgeBoxes = &ownEdgeBoxes;
  for (ConstActiveFaceIter it(this); !it.isDone(); it.increment()) {
    Outline ownBox;
    Outline& faceBox = faceBoxes ? (*faceBoxes)[it.data()] : ownBox;
    if (it.data()->computeBBox(m_tessEpsCntrl, &faceBox, edgeBoxes, loopBoxes, /*keepMaps=*/true)) return ERR_FAILURE;
    if (total) total->add(faceBox);
  }
  return ERR_SUCCESS;
}
