#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "quilts/intersectors/FacePlusEnvelopeIntersector.h"
#include "quilts/loops/PolycurveOnSurf.h"

static char const A_SOURCE[] = "FacePlusEnvelopeIntersector";

// An intersection curve on the whole envelope.
struct FacePlusEnvelopeIntersector::Host {
  OwnerArr<GCurve> curves;
  Arr<GCurve const*> polycurve;
  bool isOpen = true;
};

// The part of a host that lies on the face. On a closed host it may run over the seam, and then end before its start.
struct FacePlusEnvelopeIntersector::FaceInterval {
  int host = -1;
  PolycurveParam start, end;

  bool wraps() const { return end < start; }
  bool operator<(FaceInterval const& other) const {
    return host != other.host ? host < other.host : start < other.start;
  }
};

Err FacePlusEnvelopeIntersector::buildIntersectionPolycurves(OwnerArr<CurveLoop>& faceLoops,
                                                             OwnerArr<CurveLoop>& envelopeLoops,
                                                             OwnerArr<CurveLoop>& allEdgeLoops,
                                                             OwnerArr<PolycurveOnSurf>& polycurves) const {
  polycurves.clear();
  if (!m_isConstructedOK || faceLoops.empty() || envelopeLoops.empty())
    return A_FAIL(ERR_FAILURE, 8, "Should not be a case - I passed inconsistent arguments to myself");
  if (!allEdgeLoops.empty())
    A_WARN(8, "Strange. Handling of outer & inner loops (vs. outer loops only) has not been switched on yet");
  Arr<Host> hosts = takeHosts(envelopeLoops);
  if (hosts.empty()) return ERR_FAILURE;

  Arr<FaceInterval> intervals;
  for (int i = 0; i < faceLoops.size(); ++i) {
    FaceInterval interval;
    if (!faceLoops[i])
      A_WARN(8, "A missing curve loop - should not be a case");
    else if (placeOnHost(*faceLoops[i], hosts, interval))
      intervals.append(interval);
  }
  std::sort(intervals.begin(), intervals.end());
  for (FaceInterval const *first = intervals.begin(), *end; first != intervals.end(); first = end) {
    end = std::find_if(first, std::as_const(intervals).end(),
                       [&](FaceInterval const& interval) { return interval.host != first->host; });
    Host& host = hosts[first->host];
    if (!areIntervalsApart(first, end - 1, host)) continue;
    if (Owner<PolycurveOnSurf> polycurve = makePolycurveOnSurf(first, end - 1, host))
      polycurves.append(std::move(polycurve));
  }
  return ERR_SUCCESS;
}

Arr<FacePlusEnvelopeIntersector::Host> FacePlusEnvelopeIntersector::takeHosts(OwnerArr<CurveLoop>& envelopeLoops) {
  Arr<Host> hosts;
  for (int i = 0; i < envelopeLoops.size(); ++i) {
    if (!envelopeLoops[i]) {
      A_WARN(8, "A missing curve loop - should not be a case. Persevering");
      continue;
    }
    Host host;
    host.isOpen = envelopeLoops[i]->isOpen();
    envelopeLoops[i]->relinquishCurves(host.curves);
    if (makePolycurve(host.curves, host.polycurve))
      A_WARN(8, "Did not manage to make a polycurve. Should not be a case");
    else
      hosts.append(std::move(host));
  }
  return hosts;
}

// The host of a point and its place there; -1 when it lies on none.
static int invertOnHosts(Arr<Arr<GCurve const*> const*> const& hosts, XYZ const& pnt, PolycurveParam& place) {
  for (int i = hosts.size() - 1; i >= 0; --i) {
    Err const err = invertPointOnPolycurve(*hosts[i], pnt, place);
    if (!err) return i;
    if (err == ERR_FAILURE || err == ERR_BAD_ARGUMENTS)
      A_WARN(8, "Was not able to invert the point. Strange. Trying to persevere");
  }
  return -1;
}

// Four places at equal distances along a chain, both ends included.
static bool getTestPoints(OwnerArr<GCurve> const& curves, XYZ (&pnts)[4]) {
  int const last = curves.size() - 1;
  double const third = curves.size() / 3.0;
  int const i1 = static_cast<int>(std::floor(third)), i2 = static_cast<int>(std::floor(2 * third));
  if (last < 0 || !curves[0] || !curves[i1] || !curves[i2] || !curves[last]) return false;
  curves[0]->getEnd(0, pnts[0]);
  curves[i1]->evaluate(/*normalized=*/true, third - i1, pnts[1]);
  curves[i2]->evaluate(/*normalized=*/true, 2 * third - i2, pnts[2]);
  curves[last]->getEnd(1, pnts[3]);
  return true;
}

// Whether the places follow each other along the host. On a closed one they may pass the seam once.
static bool isAscending(PolycurveParam const (&places)[4], bool isOpen) {
  int numDescents = 0;
  for (int i = 0; i < 4; ++i)
    if (!(places[i] < places[(i + 1) % 4])) ++numDescents;
  return numDescents == 1 && (!isOpen || places[0] < places[3]);
}

bool FacePlusEnvelopeIntersector::placeOnHost(CurveLoop& faceLoop, Arr<Host> const& hosts, FaceInterval& interval) {
  OwnerArr<GCurve> curves;
  faceLoop.relinquishCurves(curves);
  XYZ pnts[4];
  if (!getTestPoints(curves, pnts)) return A_FAIL(false, 8, "A missing curve in a curve loop. Should not be a case");
  Arr<Arr<GCurve const*> const*> polycurves;
  for (Host const& host : hosts) polycurves.append(&host.polycurve);
  PolycurveParam places[4];
  for (int i = 3; i >= 0; --i) {
    int const host = invertOnHosts(polycurves, pnts[i], places[i]);
    if (host < 0)
      return A_FAIL(false, 8,
                    "Did not manage to invert one of test points. The face intersection polycurve will be ignored");
    if (i < 3 && host != interval.host)
      return A_FAIL(false, 8,
                    "Test points were mapped to different hosting envelope intersection polycurve. The face "
                    "intersection polycurve will be ignored");
    interval.host = host;
  }

  bool const isOpen = hosts[interval.host].isOpen;
  interval.start = places[0];
  interval.end = places[3];
  if (isAscending(places, isOpen)) return true;
  std::swap(interval.start, interval.end);
  std::reverse(places, places + 4);
  return isAscending(places, isOpen) ||
         A_FAIL(false, 8, "Inconsistent order of test points on the hesting envelope polycurve. Should not be a case");
}

bool FacePlusEnvelopeIntersector::areIntervalsApart(FaceInterval const* first, FaceInterval const* last,
                                                    Host const& host) {
  if (last->wraps() && host.isOpen)
    return A_FAIL(false, 8,
                  "Image of an intersection polycurve inlcudes the very end of the OPENED envelope intersection "
                  "polycurve. Should never ever happen");
  for (FaceInterval const* interval = first; interval != last; ++interval) {
    if (interval[1].start < interval->end)
      return A_FAIL(false, 8,
                    "Images of the face intersection polycurves overlap on the envelope intersection polycurve. Should "
                    "never ever happen");
    if (interval->wraps())
      return A_FAIL(false, 8,
                    "Images of not-the-very-last-one face intersection polycurve inlcudes the very end of the envelope "
                    "intersection polycurve. Should never ever happen");
  }
  if (last->wraps() && first != last && first->start < last->end)
    return A_FAIL(false, 8,
                  "Images of the very first and the very last face intersection polycurves overlap on the envelope "
                  "intersection polycurve. Should never ever happen");
  return true;
}

Owner<PolycurveOnSurf> FacePlusEnvelopeIntersector::makePolycurveOnSurf(FaceInterval const* first,
                                                                        FaceInterval const* last, Host& host) {
  Owner<PolycurveOnSurf> polycurve(new PolycurveOnSurf);
  polycurve->m_type = host.isOpen ? PolycurveOnSurf::OpenLoop : PolycurveOnSurf::ClosedLoop;
  polycurve->m_curves.swap(host.curves);
  OwnerArr<GCurve> const& curves = polycurve->m_curves;
  int const lastCurve = curves.size() - 1;
  PolycurveParam const hostStart(0, curves[0]->getEndParam(0)), hostEnd(lastCurve, curves[lastCurve]->getEndParam(1));
  auto const isAt = [](PolycurveParam const& p, PolycurveParam const& end) {
    return p.curve == end.curve && std::abs(p.param - end.param) <= DOUBLE_EPS;
  };
  bool const wraps = last->wraps();
  bool const startsAtStart = !wraps && isAt(first->start, hostStart), endsAtEnd = !wraps && isAt(last->end, hostEnd);

  polycurve->m_divParams.append(hostStart);
  auto const appendInterval = [&](PolycurveOnSurf::IntervalLocation location, PolycurveParam const& end) {
    polycurve->m_locations.append(location);
    polycurve->m_divParams.append(end);
  };
  if (wraps) appendInterval(PolycurveOnSurf::OuterBoundary, last->end);
  for (FaceInterval const* interval = first; interval <= last; ++interval) {
    if (interval != first || !startsAtStart) appendInterval(PolycurveOnSurf::Outside, interval->start);
    appendInterval(PolycurveOnSurf::OuterBoundary, interval->end);
  }
  if (!endsAtEnd && !wraps) appendInterval(PolycurveOnSurf::Outside, hostEnd);
  polycurve->m_divParams.back() = hostEnd;
  if (!polycurve->isValid()) return A_FAIL(nullptr, 8, "Somehow managed to construct invalid curve on surface");
  return polycurve;
}
