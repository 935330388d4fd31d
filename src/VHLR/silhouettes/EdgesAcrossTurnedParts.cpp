#include "VHLR/silhouettes/EdgesAcrossTurnedParts.h"

#include <algorithm>
#include <cmath>

#include "VHLR/shared/CurvePoints.h"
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
    for (int i = 0; i < m_samples.size(); ++i) {
      XYZ pnt, normal, toViewer;
      face->evaluate(getUV(i), pnt, nullptr, nullptr, normal);
      view.getViewDirThroughPoint(pnt, toViewer);
      m_samples[i].facesViewer = vecDot(normal, toViewer) > 0;
    }
  }

  void addEdges(Arr<Edge*>& out) {
    Arr<int> part;
    for (int i = 0; i < m_samples.size(); ++i) {
      if (m_samples[i].isTaken) continue;
      takePart(i, part);
      if (isSurrounded(part)) out.append(makeEdgeAcross(part));
    }
  }

 private:
  struct Sample {
    bool facesViewer = false, isTaken = false;
  };

  UV getUV(int i) const {
    UV const share(static_cast<double>(i % m_counts[0]) / (m_counts[0] - 1),
                   static_cast<double>(i / m_counts[0]) / (m_counts[1] - 1));
    return {m_env[0][0] + (m_env[1][0] - m_env[0][0]) * share.u, m_env[0][1] + (m_env[1][1] - m_env[0][1]) * share.v};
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
      if (m_samples[i].isTaken || m_samples[i].facesViewer != m_samples[first].facesViewer) return;
      m_samples[i].isTaken = true;
      part.append(i);
    };
    take(first);
    for (int k = 0; k < part.size(); ++k) visitNeighbours(part[k], take);
  }

  // By samples of the face that are turned the other way. Otherwise the outline meets an edge.
  bool isSurrounded(Arr<int> const& part) const {
    auto const isInside = [&](int i) {
      int numNeighbours = 0;
      visitNeighbours(i, [&](int) { ++numNeighbours; });
      return numNeighbours == 4;
    };
    auto const isAmongFace = [&](int i) {
      bool isFace = true;
      visitNeighbours(i, [&](int next) {
        isFace = isFace && (m_samples[next].facesViewer == m_samples[i].facesViewer || isInFace(getUV(next)));
      });
      return isFace;
    };
    return std::all_of(part.begin(), part.end(), isInside) && std::all_of(part.begin(), part.end(), isAmongFace);
  }

  bool isInFace(UV const& uv) const {
    PntWithinState state;
    return !m_face->isPntWithinFace(uv, getDefaultVertexEps(), &state) && state != PNT_OUTSIDE;
  }

  // Along u, halfway up.
  Edge* makeEdgeAcross(Arr<int> const& part) const {
    auto const [lowest, highest] = std::minmax_element(part.begin(), part.end());
    int const row = (*lowest / m_counts[0] + *highest / m_counts[0]) / 2;
    int first = m_samples.size(), last = 0;
    for (int const i : part) {
      if (i / m_counts[0] != row) continue;
      first = std::min(first, i);
      last = std::max(last, i);
    }
    Arr<EdgePnt> pnts;
    for (int i = first - 1; i <= last + 1; ++i) pnts.append(EdgePnt(getUV(i), getUV(i)));
    // The edge only refers to the face, and no ring of it changes.
    Edge* const edge = new Edge(/*geom=*/nullptr, /*hist=*/nullptr, const_cast<Face*>(m_face), /*face1=*/nullptr,
                                /*flip=*/false, /*is3DArc=*/false);
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    return edge;
  }

  Face const* m_face;
  Envelope const& m_env;
  int m_counts[2] = {0, 0};
  Arr<Sample> m_samples;
};

}

void collectEdgesAcrossTurnedParts(Arr<Edge*>& out, Face const* face, SilhouetteViewInfo const& view) {
  auto const* const surface = surfaceCast<HermiteSurf>(face->getSurface());
  Envelope env;
  if (surface && !face->getEnvelope(&env)) TurnGrid(face, *surface, env, view).addEdges(out);
}
