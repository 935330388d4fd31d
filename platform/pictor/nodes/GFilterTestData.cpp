/*
 * Holds the view's facts for filters to test; the constructor sets the directions through
 * setViewDir, where a null argument keeps the stored value.
 */
#include "pictor/nodes/GFilterTestData.h"

GFilterTestData::GFilterTestData(ViewType type, int detailLevel, double const* viewDir, double const* cutOrigin,
                                 void const*, StyleSettings const*)
    : m_type(type), m_firstDetailLevel(detailLevel), m_detailLevel(detailLevel), m_viewDir() {
  setViewDir(viewDir, cutOrigin);
}

void GFilterTestData::setViewDir(double const* dir, double const* cutOrigin) {
  if (dir) m_viewDir = XYZ(dir);
  if (cutOrigin) m_cutOrigin = XYZ(cutOrigin);
}
