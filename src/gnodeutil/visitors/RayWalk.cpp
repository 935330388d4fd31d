/*
 * Holds the tests and coordinate changes that a ray walk needs at each node. A RayTrfScope saves
 * the state of the walk, applyTrf moves it into an instance, possibly several times in a row, and
 * the destructor restores what was there before the first move.
 */
#include "gnodeutil/visitors/RayWalk.h"

#include "basalt/Vectors.h"
#include "pictor/draw/Picks.h"

bool RayWalk::isNodeExcluded(GNode const& node, DBView const* view) const {
  return node.getVisibleType() != VT_VISIBLE || (m_drawFilter && !m_drawFilter->passes(&node, view));
}

bool RayWalk::isPointClippedOut(XYZ const& pnt) const {
  if (!m_clipPlanes) return false;
  // A point has to pass every plane. With the normal (0, 0, 1) at the origin, z = -1 is out and z
  // = 0 stays. A last entry without a partner is ignored.
  for (int i = 0; i + 1 < m_clipPlanes->size(); i += 2)
    if (vecDot(pnt - XYZ((*m_clipPlanes)[i]), (*m_clipPlanes)[i + 1]) < -DOUBLE_EPS) return true;
  return false;
}

RayTrfScope::RayTrfScope(RayWalk& walk)
    : m_walk(walk),
      m_paramToGlobal(walk.m_paramToGlobal),
      m_faceToGlobalTrf(walk.m_faceToGlobalTrf),
      m_filterTestData(walk.m_filterTestData) {}

RayTrfScope::~RayTrfScope() {
  // No saved ray means that no transform took effect, so there is nothing to restore.
  if (!m_ray) return;
  m_walk.m_ray = std::move(m_ray);
  m_walk.m_paramToGlobal = m_paramToGlobal;
  m_walk.m_faceToGlobalTrf = m_faceToGlobalTrf;
  m_walk.m_filterTestData.setViewDir(m_filterTestData.getViewDir(), m_filterTestData.getCutPlaneOrigin());
}

bool RayTrfScope::applyTrf(Trf const& trf, Trf* inverse) {
  Trf toLocal;
  if (!trf.isIdentity()) {
    Owner<GCurve> ray = m_walk.m_ray->copy();
    TrfParam paramToLocal;
    // A nonzero answer means failure. All that can fail works on copies, before the walk is
    // touched.
    if (trf.getInverse(&toLocal) || ray->transform(toLocal, &paramToLocal)) return false;
    // A scaled instance has a ray with another parameter.
    if (!paramToLocal.isIdentity()) {
      if (paramToLocal.invert()) return false;
      // After the inversion this leads from the local parameter to the outer one. If the local
      // parameter is half the outer one, local 3 goes out as 6.
      TrfParam::concatTrfParam(m_walk.m_paramToGlobal, paramToLocal, &m_walk.m_paramToGlobal);
    }
    m_walk.m_ray.swap(ray);
    // Only the first replaced ray is kept; those in between, as from the steps of an array, are
    // dropped.
    if (!m_ray) m_ray = std::move(ray);
    Trf::concatTrf(m_walk.m_faceToGlobalTrf, trf, &m_walk.m_faceToGlobalTrf);

    GFilterTestData& data = m_walk.m_filterTestData;
    XYZ origin, dir;
    if (data.getCutPlaneOrigin()) toLocal.transformPoint(data.getCutPlaneOrigin(), origin);
    if (data.getViewDir()) toLocal.transformVector(data.getViewDir(), dir);
    (void)dir.unit();  // a zero direction stays
    data.setViewDir(data.getViewDir() ? &dir.x : nullptr, data.getCutPlaneOrigin() ? &origin.x : nullptr);
  }
  if (inverse) *inverse = toLocal;
  return true;
}
