#include "geomops/shells/CloseCurveLoopsOnFaces.h"

#include "geomops/shells/EdgeOnFace.h"
#include "geomops/shells/LoopEndCrossings.h"
#include "geomops/shells/OpenLoop.h"
#include "topology/faces/Face.h"

class CurveLoopCloser {
 public:
  CurveLoopCloser(OwnerArr<CurveLoop>& loops, double tolerance, crs::Map<int, double> const* curveTolerances)
      : m_curveLoops(loops) {
    for (int i = 0; i < loops.size(); ++i) addRecord(loops[i], tolerance, curveTolerances);
  }

  Err close(Arr<Face const*> const& faces, bool skipBoundaryProximity) {
    if (findBoundary(faces)) return ERR_FAILURE;
    if (!skipBoundaryProximity) tieEndsToBoundary();
    tieEndsToEnds();
    if (tieEndsToCurves() || tieCrossings() || checkPartners()) return ERR_FAILURE;
    for (int i = 0; i < m_loops.size(); ++i) {
      if (m_loops[i].m_isActive && !m_loops[i].m_isMerged) joinPartners(i);
    }
    if (closeAlongBoundary()) return ERR_FAILURE;
    return dropMergedLoops();
  }

 private:
  static void setClosed(CurveLoop* loop) { loop->setIsOpen(CurveLoopOpenFlagSettingAccessor(), /*open=*/false); }

  void addRecord(CurveLoop* loop, double tolerance, crs::Map<int, double> const* curveTolerances) {
    OpenLoop& record = m_loops.extend();
    record.m_loop = loop;
    record.m_isActive = loop && loop->isOpen() && loop->numCurves() > 0;
    if (!record.m_isActive) return;
    record.m_tol = tolerance;
    for (int end : {0, 1}) {
      record.updateEnd(end);
      if (!curveTolerances) continue;
      auto const ofCurve = curveTolerances->find(record.getCurve(end)->getTag());
      if (ofCurve != curveTolerances->end()) record.m_tol = std::max(record.m_tol, ofCurve->second);
    }
  }

  Err findBoundary(Arr<Face const*> const& faces) {
    crs::Set<Face*, std::less<Face*>> faceSet;
    for (Face const* face : faces) {
      m_faces.append(const_cast<Face*>(face));  // edges name faces that can change, but these don't
      faceSet.insert(m_faces.back());
    }
    return getFaceSetBoundary(&faceSet, &m_boundary, /*backwards=*/false);
  }

  // --- What ends are tied to

  static bool isWithin(double dist, double tol) { return dist <= tol - DOUBLE_EPS; }

  // Calls the function for each end of the loops that take part.
  template <class Function>
  void forEachEnd(Function const& function) {
    for (int i = 0; i < m_loops.size(); ++i) {
      if (!m_loops[i].m_isActive) continue;
      for (int end : {0, 1}) function(m_loops[i], LoopEndId{i, end});
    }
  }

  void tieEndsToBoundary() {
    forEachEnd([&](OpenLoop& loop, LoopEndId id) {
      LoopEnd& end = loop.m_ends[id.m_end];
      double nearest = UNSET_DOUBLE;
      for (int chain = m_boundary.size(); chain-- > 0;) {
        for (int record = m_boundary[chain].size(); record-- > 0;) {
          double t, dist;
          if (m_boundary[chain][record].m_pEdge->projectPnt(end.m_pnt, &t, nullptr, &dist)) continue;
          if (!isWithinEdge(t) || !isWithin(dist, loop.m_tol) || !isWithin(dist, nearest)) continue;
          nearest = dist;
          end.m_place = {chain, record, t};
        }
      }
    });
  }

  void tieEndsToEnds() {
    forEachEnd([&](OpenLoop& loop, LoopEndId id) {
      if (!loop.m_ends[id.m_end].isFree()) return;
      double nearest = UNSET_DOUBLE;
      LoopEndId partner;
      forEachEnd([&](OpenLoop& other, LoopEndId otherId) {
        if (otherId == id) return;
        double const dist = vecDist(loop.m_ends[id.m_end].m_pnt, other.m_ends[otherId.m_end].m_pnt);
        if (!isWithin(dist, loop.m_tol) || !isWithin(dist, other.m_tol) || !isWithin(dist, nearest)) return;
        nearest = dist;
        partner = otherId;
      });
      if (partner.isSet()) tieLoopEnds(m_loops, id, partner);
    });
  }

  Err tieEndsToCurves() {
    Err result = ERR_SUCCESS;
    forEachEnd([&](OpenLoop& loop, LoopEndId id) {
      if (!result && loop.m_ends[id.m_end].isFree()) result = tieEndToCurve(loop, id);
    });
    return result;
  }

  Err tieEndToCurve(OpenLoop const& loop, LoopEndId id) {
    double nearest = UNSET_DOUBLE, param = 0;
    LoopEndId partner;
    forEachEnd([&](OpenLoop& other, LoopEndId otherId) {
      if (otherId == id || !other.m_ends[otherId.m_end].isFree()) return;
      double t, dist;
      if (other.getCurve(otherId.m_end)
              ->projectPoint(loop.m_ends[id.m_end].m_pnt, /*foot=*/nullptr, &t, /*normalized=*/true, &dist)) {
        return;
      }
      if (!(t >= DOUBLE_EPS && t <= 0.999999999)) return;
      if (!isWithin(dist, loop.m_tol) || !isWithin(dist, other.m_tol) || !isWithin(dist, nearest)) return;
      nearest = dist;
      param = t;
      partner = otherId;
    });
    if (!partner.isSet()) return ERR_SUCCESS;

    OpenLoop& other = m_loops[partner.m_loop];
    if (other.m_loop->numCurves() == 1 && other.m_ends[1 - partner.m_end].isFree()) {
      partner.m_end = param > 0.500000001 ? 1 : 0;  // the shorter piece goes
    }
    if (Err const err = other.trimEnd(partner.m_end, param)) return err;
    tieLoopEnds(m_loops, id, partner);
    return ERR_SUCCESS;
  }

  Err tieCrossings() {
    CurveEdges curveEdges(TessEpsCntrl().getVertexEps());
    if (Err const err = tieEndsToBoundaryFaces(m_loops, m_boundary, curveEdges)) return err;
    return tieCrossingEnds(m_loops, m_faces, curveEdges);
  }

  // Two ends may have chosen the same third one, which kept the later. An end on the boundary that was left by its partner
  // stays on the boundary.
  Err checkPartners() {
    Err result = ERR_SUCCESS;
    forEachEnd([&](OpenLoop& loop, LoopEndId id) {
      LoopEnd& end = loop.m_ends[id.m_end];
      if (!end.m_partner.isSet() || getLoopEnd(m_loops, end.m_partner).m_partner == id) return;
      if (end.m_place.isSet()) {
        end.m_partner = {};
      } else {
        result = ERR_FAILURE;
      }
    });
    return result;
  }

  // --- Joining

  void joinPartners(int index) {
    OpenLoop& loop = m_loops[index];
    for (int end : {1, 0}) {
      while (loop.m_ends[end].m_partner.isSet()) {
        LoopEndId const partner = loop.m_ends[end].m_partner;
        if (partner.m_loop == index) {
          if (partner.m_end == end) return;
          setClosed(loop.m_loop);
          loop.m_isActive = false;
          return;
        }
        join({index, end}, partner);
      }
      if (!loop.m_ends[end].m_place.isSet()) return;
    }
  }

  // The end moves on to the far end of the other loop.
  void join(LoopEndId id, LoopEndId partner) {
    OpenLoop &loop = m_loops[id.m_loop], &other = m_loops[partner.m_loop];
    if (partner.m_end == 1) other.m_loop->flip();
    for (Owner<GCurve> const& curve : other.m_loop->getCurves()) {
      if (id.m_end == 1) {
        loop.m_loop->appendOwned(curve->copy());
      } else {
        Owner<GCurve> copy = curve->copy();
        copy->flip();
        loop.m_loop->insertOwnedBefore(std::move(copy), loop.m_loop->first());
      }
    }
    other.m_isMerged = true;
    LoopEndId const farEnd = {partner.m_loop, 1 - partner.m_end};
    getLoopEnd(m_loops, id) = getLoopEnd(m_loops, farEnd);
    forEachEnd([&](OpenLoop& third, LoopEndId thirdId) {
      LoopEndId& tie = third.m_ends[thirdId.m_end].m_partner;
      if (!third.m_isMerged && thirdId != id && tie == farEnd) tie = id;
    });
  }

  // --- The boundary

  Err closeAlongBoundary() {
    Arr<LoopEndId> ends;
    forEachEnd([&](OpenLoop& loop, LoopEndId id) {
      if (!loop.m_isMerged && loop.m_ends[id.m_end].m_place.isSet()) ends.append(id);
    });
    if (ends.empty()) return ERR_SUCCESS;
    if (ends.size() != 2 || ends[0].m_loop != ends[1].m_loop) return ERR_FAILURE;
    OpenLoop const& loop = m_loops[ends[0].m_loop];
    BoundaryPlace const &start = loop.m_ends[0].m_place, &end = loop.m_ends[1].m_place;
    if (start.m_chain != end.m_chain) return ERR_FAILURE;
    appendBoundary(loop.m_loop, end, start);
    setClosed(loop.m_loop);
    return ERR_SUCCESS;
  }

  // The shorter way from one place to the other, or of two equal ones that past the start of the chain.
  void appendBoundary(CurveLoop* loop, BoundaryPlace const& from, BoundaryPlace const& to) const {
    Arr<EdgeOnFace> const& chain = m_boundary[from.m_chain];
    int const numAhead = (to.m_record - from.m_record + chain.size()) % chain.size();
    int const numBack = (from.m_record - to.m_record + chain.size()) % chain.size();
    bool const isAhead = numAhead == numBack ? to.m_record < from.m_record : numAhead < numBack;
    int const numSteps = isAhead ? numAhead : numBack;
    for (int i = 0; i <= numSteps; ++i) {
      auto const [edge, face] = chain[(from.m_record + (isAhead ? i : chain.size() - i)) % chain.size()];
      int const firstEnd = edge->runsWithLoop(edge->getSide(face)) == isAhead ? 0 : 1;
      Owner<GCurve> piece =
          makePiece(edge, i == 0 ? from.m_param : firstEnd, i == numSteps ? to.m_param : 1 - firstEnd);
      if (piece && !piece->isDegenerate(m_vertexTol)) loop->appendOwned(std::move(piece));
    }
  }

  // The edge from one of its parameters to the other; null when it has no curve or nothing lies between.
  static Owner<GCurve> makePiece(Edge const* edge, double from, double to) {
    Owner<GCurve> curve = edge->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                             /*orientAlongEdge=*/true, /*noLineOrArcFit=*/false);
    if (!curve) return nullptr;
    curve->setTag(edge->getTag());
    if (from > to + DOUBLE_EPS) {
      curve->flip();
      from = 1 - from;
      to = 1 - to;
    }
    double const range[2] = {from, to};
    return curve->trim(/*normalized=*/true, range) ? nullptr : std::move(curve);
  }

  Err dropMergedLoops() {
    for (int i = m_loops.size(); i-- > 0;) {
      if (m_loops[i].m_isMerged) {
        m_curveLoops.set(i, nullptr);
      } else if (m_loops[i].m_loop && m_loops[i].m_loop->isOpen()) {
        return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  OwnerArr<CurveLoop>& m_curveLoops;
  Arr<OpenLoop> m_loops;  // one for each slot
  Arr<Face*> m_faces;
  Arr<Arr<EdgeOnFace>> m_boundary;
  double const m_vertexTol = TessEpsCntrl().getVertexEps();
};

Err closeCurveLoopsOnFaces(OwnerArr<CurveLoop>* loops, Arr<Face const*>& faces, double tolerance,
                           crs::Map<int, double>* curveTolerances, bool skipBoundaryProximity) {
  if (!loops) return ERR_SUCCESS;
  return CurveLoopCloser(*loops, tolerance, curveTolerances).close(faces, skipBoundaryProximity);
}
