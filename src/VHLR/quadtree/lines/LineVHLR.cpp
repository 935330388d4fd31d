/*
 * Holds what all kinds of lines share: copying, the filter by type, the default test against a
 * face, and the way of points from the model to the view. Subclasses deliver model points; the
 * view transform is applied first and the perspective divide after it, because the divide works on
 * view coordinates.
 */
#include "VHLR/quadtree/lines/LineVHLR.h"

#include "VHLR/quadtree/GQuadTreeObjBase.h"
#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/quadtree/lines/LinePoints.h"
#include "VHLR/quadtree/objects/GInstanceVHLR.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/TagOf.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

LineVHLR::LineVHLR(GInstanceVHLR* instance, int index, FaceVHLR* ownerFace)
    : ObjectBaseVHLR(instance, index), m_ownerFace(ownerFace) {}

// m_treeObject stays null in the copy, so destroying a copy doesn't mark the segments of the
// original as deleted.
LineVHLR::LineVHLR(LineVHLR const& o)
    : ObjectBaseVHLR(o),
      m_ownerFace(o.m_ownerFace),
      m_start(o.m_start),
      m_end(o.m_end),
      m_exactStart(o.m_exactStart),
      m_exactEnd(o.m_exactEnd),
      m_viewBox(o.m_viewBox) {}

LineVHLR::~LineVHLR() {
  if (m_treeObject) m_treeObject->setDeleted(true);
}

int LineVHLR::getNodeTag() const { return tagOf(getGNode()); }

void LineVHLR::setNodes(GNode*, GNode*) { A_WARN(8, "We should not be here."); }

bool LineVHLR::isAcceptedByFilter() const {
  AuxDataVHLR const* const view = getViewRecord();
  GDrawProvider const* const provider = view ? view->getDrawProvider() : nullptr;
  // Without a view record or a draw provider no line is accepted.
  if (!provider) return false;
  GRepHolder const rep(m_instance ? m_instance->getInstanceRepresentation() : nullptr);
  return provider->drawsLineType(view->getDBView(), rep, /*overrides=*/nullptr, getTypeCode());
}

bool LineVHLR::isVisibleAgainstFace(FaceVHLR& face, double const viewPnt[3], bool perspective, bool* askedToShow) {
  return face.isPointVisible(viewPnt, perspective, /*isOwnFace=*/hasFlag(FROM_NODE), askedToShow);
}

void LineVHLR::getPoints(Arr<double[3]>& pnts, bool perspective, bool toView) const {
  getOwnPoints(pnts);
  // Model points are never divided: perspective has no effect unless toView is set.
  if (!toView) return;
  transformPointsToView(pnts);
  if (perspective) perspectiveDividePoints(pnts);
}

void LineVHLR::getViewPoints(Arr<double[3]>& pnts, bool perspective) const {
  (void)getPointsInRange(*this, pnts, m_start, m_end);
  transformPointsToView(pnts);
  if (perspective) perspectiveDividePoints(pnts);
}

// The weights add up to 1, so the result stays between t0 and t1. The range from 0.2 to 0.4 gives
// about 0.337.
double getTestParam(double t0, double t1) { return 0.314159265358979 * t0 + 0.685840734641021 * t1; }

void LineVHLR::getTestPoint(double pnt[3], double t0, double t1) const {
  evaluate(getTestParam(t0, t1), pnt);
  getViewTrf().transformPoint(pnt);
}
