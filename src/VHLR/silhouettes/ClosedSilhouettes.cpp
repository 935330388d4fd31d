#include "VHLR/silhouettes/ClosedSilhouettes.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/FacingViewer.h"
#include "VHLR/silhouettes/GenericSilhouetteGenerator.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

namespace {

constexpr int SAMPLES_PER_SPAN = 2;  // between neighbouring nodes the surface is cubic

// Samples over the envelope of a face, u fastest.
class TurnGrid {
 public:
  TurnGrid(Face const* face, HermiteSurf const& surface, Envelope const& env, SilhouetteViewInfo const& view)
      : m_face(face), m_env(env) {
    for (int const dir : {0, 1}) {
      Arr<double> params;
      if (surface.getParams(dir, params) || params.size() < 2) return;
      double const step = (params.back() - params.front()) / (params.size() - 1) / SAMPLES_PER_SPAN;
      m_counts[dir] = 1 + std::max(1, static_cast<int>(std::ceil((env[1][dir] - env[0][dir]) / step - DOUBLE_EPS)));
    }
    m_samples.resize(m_counts[0] * m_counts[1]);
    auto const getCosine = [&](UV const& uv) {
      XYZ pnt, normal, toViewer;
      face->evaluate(uv, pnt, nullptr, nullptr, normal);
      view.getViewDirThroughPoint(pnt, toViewer);
      return vecDot(normal, toViewer);
    };
    UV const aside = (getUV(m_counts[0] + 1) - getUV(0)) * 0.01;
    for (int i = 0; i < m_samples.size(); ++i) {
      double cosine = getCosine(getUV(i));
      if (std::abs(cosine) <= DOUBLE_EPS) cosine = getCosine(getUV(i) + aside);  // on a ridge, or level ground
      m_samples[i].isClearlyTurned = std::abs(cosine) > TENTH_DEGREE;
      if (std::abs(cosine) > DOUBLE_EPS) m_samples[i].facing = cosine > 0 ? FACES_VIEWER : FACES_AWAY;
    }
  }

  void trace(GenericSilhouetteGenerator&& generator, OwnerArr<GPolyLine>& polylines, Arr<Arr<double[2]>>& uvLoops) {
    if (m_samples.empty()) return;
    for (Arr<double[2]> const& uvs : uvLoops) markCrossed(uvs);
    Arr<int> part;
    for (int i = 0; i < m_samples.size(); ++i) {
      if (m_samples[i].isTaken || m_samples[i].facing == FACES_EDGE_ON) continue;
      takePart(i, part);
      if (isSurrounded(part)) traceAround(part, generator, polylines, uvLoops);
    }
  }

 private:
  struct Sample {
    FacingViewer facing = FACES_EDGE_ON;
    bool isClearlyTurned = false, isTaken = false;
    bool isCrossed = false;  // an outline passes between this one and the next in its row
  };

  UV getUV(int i) const {
    UV const share(static_cast<double>(i % m_counts[0]) / (m_counts[0] - 1),
                   static_cast<double>(i / m_counts[0]) / (m_counts[1] - 1));
    return {m_env[0][0] + (m_env[1][0] - m_env[0][0]) * share.u, m_env[0][1] + (m_env[1][1] - m_env[0][1]) * share.v};
  }

  // In samples.
  UV getPlace(UV const& uv) const {
    UV place;
    for (int const i : {0, 1})
      place[i] = std::clamp((uv[i] - m_env[0][i]) / (m_env[1][i] - m_env[0][i]), 0., 1.) * (m_counts[i] - 1);
    return place;
  }

  template <class Visit>
  void visitNeighbours(int i, Visit const& visit) const {
    int const column = i % m_counts[0], row = i / m_counts[0];
    if (column > 0) visit(i - 1);
    if (column + 1 < m_counts[0]) visit(i + 1);
    if (row > 0) visit(i - m_counts[0]);
    if (row + 1 < m_counts[1]) visit(i + m_counts[0]);
  }

  // What hangs together with a sample and is turned the same way.
  void takePart(int first, Arr<int>& part) {
    part.clear();
    auto const take = [&](int i) {
      if (m_samples[i].isTaken || m_samples[i].facing != m_samples[first].facing) return;
      m_samples[i].isTaken = true;
      part.append(i);
    };
    take(first);
    for (int k = 0; k < part.size(); ++k) visitNeighbours(part[k], take);
  }

  // By samples of the face that are turned the other way. Otherwise the outline meets an edge, or ends in level ground that is
  // seen edge-on. The ripples which splines have there beside a hill don't count.
  bool isSurrounded(Arr<int> const& part) const {
    auto const isEnclosed = [&](int i) {
      int numSides = 0;
      visitNeighbours(i, [&](int next) {
        FacingViewer const facing = m_samples[next].facing;
        numSides += facing == m_samples[i].facing || (facing != FACES_EDGE_ON && isInFace(getUV(next)));
      });
      return numSides == 4;
    };
    return std::any_of(part.begin(), part.end(), [&](int i) { return m_samples[i].isClearlyTurned; }) &&
           std::all_of(part.begin(), part.end(), isEnclosed);
  }

  bool isInFace(UV const& uv) const {
    PntWithinState state;
    return !m_face->isPntWithinFace(uv, getDefaultVertexEps(), &state) && state != PNT_OUTSIDE;
  }

  // From where the part begins and ends halfway up. Each part by itself: a terrain may have thousands.
  void traceAround(Arr<int> const& part, GenericSilhouetteGenerator& generator, OwnerArr<GPolyLine>& polylines,
                   Arr<Arr<double[2]>>& uvLoops) {
    auto const [lowest, highest] = std::minmax_element(part.begin(), part.end());
    int const row = (*lowest / m_counts[0] + *highest / m_counts[0]) / 2;
    int first = m_samples.size(), last = 0;
    for (int const i : part) {
      if (i / m_counts[0] != row) continue;
      first = std::min(first, i);
      last = std::max(last, i);
    }
    if (m_samples[first - 1].isCrossed || m_samples[last].isCrossed) return;
    Owner<Edge> const into = makeEdgeFrom(first - 1), outOf = makeEdgeFrom(last);
    Arr<Edge*> edges;
    for (Edge* const edge : {into.get(), outOf.get()}) edges.append(edge);
    Arr<RootOnEdge> ends;
    addEndsOnExtraEdges(&generator, edges, &ends);
    OwnerArr<GPolyLine> found;
    Arr<Arr<double[2]>> foundUvs;
    if (generator.traceSilhouettes(ends, &found, &foundUvs)) return;
    for (int i = 0; i < found.size(); ++i) {
      markCrossed(foundUvs[i]);
      polylines.append(std::move(found.slot(i)));
      uvLoops.append(foundUvs[i]);
    }
  }

  // Parts may hang together between the samples, and with what meets an edge. No outline is traced twice.
  void markCrossed(Arr<double[2]> const& uvs) {
    for (int k = 1; k < uvs.size(); ++k) {
      UV low = getPlace(uvs[k - 1]), high = getPlace(uvs[k]);
      if (low.v > high.v) std::swap(low, high);
      for (int row = static_cast<int>(std::ceil(low.v)); row < high.v; ++row) {
        double const column = low.u + (high.u - low.u) * (row - low.v) / (high.v - low.v);
        m_samples[row * m_counts[0] + static_cast<int>(column)].isCrossed = true;
      }
    }
  }

  // To the next sample. The edge only refers to the face, and no ring of it changes.
  Owner<Edge> makeEdgeFrom(int i) const {
    Owner<Edge> edge(new Edge(/*geom=*/nullptr, /*hist=*/nullptr, const_cast<Face*>(m_face), /*face1=*/nullptr,
                              /*flip=*/false, /*is3DArc=*/false));
    Arr<EdgePnt> pnts;
    for (int const k : {i, i + 1}) pnts.append(EdgePnt(getUV(k), getUV(k)));
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    return edge;
  }

  Face const* m_face;
  Envelope const& m_env;
  int m_counts[2] = {0, 0};
  Arr<Sample> m_samples;
};

}

void addClosedSilhouettes(Face const* face, SilhouetteViewInfo const& view, OwnerArr<GPolyLine>& polylines,
                          Arr<Arr<double[2]>>& uvLoops) {
  auto const* const surface = surfaceCast<HermiteSurf>(face->getSurface());
  Envelope env;
  if (!surface || face->getEnvelope(&env)) return;
  TurnGrid grid(face, *surface, env, view);
  TessEpsCntrl const tols;
  if (view.projectionMethod == ProjectionPerspective) {
    grid.trace(PerspectiveSilGen(face, &view, &tols), polylines, uvLoops);
  } else {
    grid.trace(OrthogonalSilGen(face, &view, &tols), polylines, uvLoops);
  }
}
