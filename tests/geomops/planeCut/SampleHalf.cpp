/*
 * Runs a plane cut in a constructor and keeps its outputs, so that tests can then ask for
 * validity, volume and cut area. Validity and volume need a half that exists; the cut area does
 * not.
 */
#include "geomops/planeCut/SampleHalf.h"

#include "surfaces/analytic/Plane.h"
#include "topology/validation/GeomValidationOptions.h"

TaggedBody::TaggedBody(Geometry const& body)
    : m_geom(body.copy(&m_generator, /*duplicateTags=*/false, /*onlyActive=*/true, /*extraKey=*/0)) {}

// m_geom is declared last, so the defaults of the other members are in place before the cut
// overwrites them.
SampleHalf::SampleHalf(Geometry const& body, XYZ const& normal, XYZ const& origin, CutWithPlaneOptions const& options)
    : m_geom(body.cutWithPlane(Plane(normal, origin), options, &m_isFullyInside, &m_cutFace, &m_faceMap, &m_err)) {}

SampleHalf::~SampleHalf() {
  if (m_geom) m_geom->removeAll();
}

bool SampleHalf::isValidSolid() const {
  GeomValidationOptions options;
  options.setGeomValidationType(GVT_SOLID).setAllowBorderlineIntersections(true);
  return m_geom->validate(options);
}

double SampleHalf::getVolume() const {
  double volume = 0;
  return m_geom->computeVolume(&volume, /*allowOpen=*/false) ? -1 : volume;
}

double SampleHalf::getCutArea() const { return m_cutFace ? m_cutFace->computeArea(/*allowNegative=*/false) : 0; }
