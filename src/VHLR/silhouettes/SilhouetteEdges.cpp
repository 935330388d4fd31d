// From the places where silhouettes meet the boundary of a face to the polylines that are handed out.
#include "VHLR/quadtree/faces/PointClassification.h"
#include "VHLR/silhouettes/SilhouetteGenerator.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/roots/FindRootsOnFace.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

Err SilhouetteGenerator::getSilEndsOnFaceBndy(Arr<RootOnEdge>* endPoints, Arr<GEdge*>* edges, Arr<double>* params,
                                              Arr<Edge*>* silhouetteEdges) {
  if (!endPoints) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to getSilEndsOnFaceBndy.");
  SilFuncOnFaceForSilhouetteGenerator const function(this);
  if (findRootsOnFaceBndy(&function, m_pFace, endPoints, edges, params, getNumBoundarySamples(m_pFace),
                          silhouetteEdges)) {
    return ERR_FAILURE;
  }
  return correctSilParamsAtSingularPoints(endPoints) ? ERR_FAILURE : ERR_SUCCESS;
}

void addEndsOnExtraEdges(SilhouetteGenerator const* generator, Arr<Edge*> const& extraEdges,
                         Arr<RootOnEdge>* endPoints) {
  Face const* const face = generator->getFace();
  SilFuncOnFaceForSilhouetteGenerator const function(generator);
  int const numSamples = generator->getNumBoundarySamples(face);
  Arr<RootOnPath> roots;
  for (int i = extraEdges.size() - 1; i >= 0; --i) {
    EdgePathOnFace const path(extraEdges[i], face, numSamples);
    if (findRootsOnPath(&function, &path, &roots)) continue;
    for (RootOnPath const& root : roots) {
      RootOnEdge& end = endPoints->extend();
      end.m_pEdge = extraEdges[i];
      end.m_param = root.m_param;
      std::copy_n(root.m_uv, 2, end.m_uv);
      end.m_valueBefore = root.m_valueBefore;
      end.m_valueAfter = root.m_valueAfter;
      end.m_mark = true;
    }
  }
}

namespace {

// The point is where a neighbour of the silhouette edge leaves it, or where an extra edge meets it.
bool isOnSilhouetteEdge(RootOnEdge const& end, Edge const* silhouetteEdge, Face const* face, double vertexEps) {
  double unused;
  if (end.m_mark) return locatePointOnEdge(silhouetteEdge, face, end.m_uv, &unused, vertexEps);
  double const param = toLoopParam(end.m_pEdge, end.m_pEdge->getSide(face), end.m_param);
  return (silhouetteEdge->next(face) == end.m_pEdge && param < DOUBLE_EPS) ||
         (silhouetteEdge->prev(face) == end.m_pEdge && param > 1 - DOUBLE_EPS);
}

void removeEndsOnSilhouetteEdges(Arr<Edge*> const& silhouetteEdges, Face const* face, double vertexEps,
                                 Arr<RootOnEdge>* endPoints) {
  for (int i = endPoints->size() - 1; i >= 0; --i) {
    RootOnEdge const& end = (*endPoints)[i];
    auto const isOnIt = [&](Edge const* edge) { return isOnSilhouetteEdge(end, edge, face, vertexEps); };
    if (std::any_of(silhouetteEdges.begin(), silhouetteEdges.end(), isOnIt)) endPoints->remove(i);
  }
}

void addSilhouetteEdge(Edge const* edge, Face const* face, SilhouetteViewInfo const& view,
                       OwnerArr<GPolyLine>* polylines, Arr<Arr<double[2]>>* uvLoops) {
  int const side = edge->getSide(face);
  Arr<double[2]> uvs;
  if (view.lodBit26) {
    edge->appendPnts2(&uvs, !edge->runsWithLoop(side), view.lodLevel, side);
  } else {
    for (int i = 0; i < edge->numPnts(); ++i) uvs.append(getPntAlongLoop(edge, side, i));
  }
  Arr<XYZ> points(uvs.size());
  for (int i = 0; i < uvs.size(); ++i) face->evaluate(uvs[i], points[i]);
  appendPolyline(points, uvs, polylines, uvLoops);
}

}

Err SilhouetteGenerator::getSilhouetteEdges(OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges, Arr<double>* params,
                                            Arr<Arr<double[2]>>* uvLoops, Arr<Edge*> const* extraEdges) {
  if (!polylines) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to getSilhouetteEdges.");
  Arr<RootOnEdge> endPoints;
  Arr<Edge*> silhouetteEdges;
  if (getSilEndsOnFaceBndy(&endPoints, edges, params, &silhouetteEdges)) return ERR_FAILURE;
  if (extraEdges) addEndsOnExtraEdges(this, *extraEdges, &endPoints);
  removeEndsOnSilhouetteEdges(silhouetteEdges, m_pFace, m_pTessEps->getVertexEps(), &endPoints);
  if (!endPoints.empty() && traceSilhouettes(endPoints, polylines, uvLoops) && silhouetteEdges.empty()) {
    return ERR_FAILURE;
  }
  // Edges that are drawn anyway don't come as silhouettes once more.
  for (int i = silhouetteEdges.size() - 1; i >= 0; --i) {
    if (!silhouetteEdges[i]->isFlagSet(GF_VISIBLE_TYPE)) continue;
    addSilhouetteEdge(silhouetteEdges[i], m_pFace, *m_pViewInfo, polylines, uvLoops);
  }
  return ERR_SUCCESS;
}

void appendPolyline(Arr<XYZ>& points, Arr<double[2]>& uvs, OwnerArr<GPolyLine>* polylines,
                    Arr<Arr<double[2]>>* uvLoops) {
  if (points.size() < 2 || almostEqual(points.front(), points.back())) return;
  if (uvLoops) uvLoops->append(uvs);
  auto polyline = std::make_unique<GPolyLine>();
  polyline->setCoord(points);
  polylines->append(polyline.release());
  points.clear();
  if (uvLoops) uvs.clear();
}
