#include "geomops/shells/GeomComponents.h"

#include <unordered_map>

#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Outline.h"
#include "faceops/queries/FaceCoincidence.h"
#include "faceops/queries/PointInsideFace.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "topology/SortByTag.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/NormalizeGeometryPredicate.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeometryUtil";

// Pieces

// Goes on across the faces that are new to the caller.
template <class IsNew>
static void floodFaces(Face const* start, IsNew isNew) {
  Arr<Face const*> pending;
  pending.append(start);
  while (!pending.empty()) {
    Face const* const face = pending.back();
    pending.remove(pending.size() - 1);
    if (!face || !face->isActive() || !isNew(face)) continue;
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) pending.append(it.data()->getOtherFace(face));
  }
}

Err findConnectedFaces(Face const* start, crs::Set<Face const*, CompareGNodesByTags>& faces) {
  floodFaces(start, [&faces](Face const* face) { return faces.insert(face).second; });
  return ERR_SUCCESS;
}

Err findGeomComponents(Geometry const* geom, Arr<crs::Set<Face const*, CompareGNodesByTags>>& components) {
  components.clear();
  Arr<Arr<Face const*>> lists;
  if (Err const err = findGeomComponents(geom, lists)) return err;
  for (Arr<Face const*> const& faces : lists) components.extend().insert(faces.begin(), faces.end());
  return ERR_SUCCESS;
}

Err findGeomComponents(Geometry const* geom, Arr<Arr<Face const*>>& components) {
  components.clear();
  if (!geom) return ERR_BAD_ARGUMENTS;
  std::unordered_map<Face const*, int> indices;
  for (ConstActiveFaceIter it(geom); !it.isDone(); it.increment()) {
    if (!indices.count(it.data())) {
      int const index = components.size();
      floodFaces(it.data(), [&](Face const* face) { return indices.emplace(face, index).second; });
      components.extend();
    }
    components[indices[it.data()]].append(it.data());
  }
  for (Arr<Face const*>& faces : components) sortByTag(faces.begin(), faces.end());
  return ERR_SUCCESS;
}

// The faces are those of a working copy.
static void setInactive(Arr<Face const*> const& faces, bool inactive) {
  for (Face const* face : faces) const_cast<Face*>(face)->setInactive(inactive);
}

// Negative for a component that is inside out, 0 for a sheet or when it can't be told.
static double getSignedVolume(Arr<Face const*> const& component) {
  XYZ reference;
  (void)component.front()->evaluateAtCenterOfEnvelope(reference);  // any place near the faces
  double volume = 0;
  for (Face const* face : component) {
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
      if (!it.data()->getOtherFace(face)) return 0;
    double share;
    if (face->integrateVolume2Form(reference, &share)) return 0;
    volume += share;
  }
  return volume;
}

// Components may touch, but don't cross: any place tells that keeps clear. No face is active before and afterwards.
static bool isWithin(Arr<Face const*> const& component, Arr<Face const*> const& body, Geometry const& whole) {
  for (Face const* face : component) {
    UV uv;
    if (findAPointInsideFace(face, uv, whole.getTessEpsCntrl())) continue;
    XYZ pnt;
    face->evaluate(uv, pnt);
    PntWithinState state = PNT_OUTSIDE;
    setInactive(body, false);
    Err const err = whole.isPntWithin(pnt, &state);
    setInactive(body, true);
    if (!err && state != PNT_ON_BOUNDARY) return state == PNT_INSIDE;
  }
  return false;
}

// The walls of a cavity, which are inside out, join the smallest body around them and leave an empty component.
static void joinCavitiesToBodies(Geometry const& whole, Arr<Arr<Face const*>>& components) {
  int const count = components.size();
  Arr<Outline> boxes(count);
  for (int i = 0; i < count; ++i) {
    for (Face const* face : components[i]) {
      Outline box;
      if (!face->computeBBox(whole.getTessEpsCntrl(), &box)) boxes[i].add(box);
    }
  }
  std::unordered_map<int, double> volumes;  // few components lie in the box of another one
  auto const getVolume = [&](int i) {
    auto const [place, isNew] = volumes.emplace(i, 0);
    if (isNew) place->second = getSignedVolume(components[i]);
    return place->second;
  };
  Arr<int> bodies(count);
  for (int i = 0; i < count; ++i) {
    bodies[i] = i;
    XYZ const middle = 0.5 * (boxes[i].getMinimumPoint() + boxes[i].getMaximumPoint());
    for (int j = 0; j < count; ++j) {
      if (j == i || !boxes[j].contains(middle)) continue;
      if (getVolume(i) >= 0) break;
      if (getVolume(j) <= 0 || (bodies[i] != i && getVolume(j) >= getVolume(bodies[i]))) continue;
      if (isWithin(components[i], components[j], whole)) bodies[i] = j;
    }
  }
  for (int i = 0; i < count; ++i) {
    if (bodies[i] == i) continue;
    for (Face const* face : components[i]) components[bodies[i]].append(face);
    components[i].clear();
  }
}

Err splitGeometryComponents(Geometry const* geom, OwnerArr<Geometry>& pieces, GeomCopyData const& copyData) {
  Owner<Geometry> const whole(geom ? geom->copy(GeomCopyData(/*generator=*/nullptr)) : nullptr);
  Arr<Arr<Face const*>> components;
  if (findGeomComponents(whole.get(), components)) return ERR_FAILURE;
  for (Arr<Face const*> const& component : components) setInactive(component, true);
  if (components.size() > 1) joinCavitiesToBodies(*whole, components);
  for (Arr<Face const*> const& component : components) {
    if (component.empty()) continue;
    setInactive(component, false);
    Owner<Geometry> piece(whole->copy(copyData));
    if (!piece) return ERR_FAILURE;
    pieces.append(std::move(piece));
    setInactive(component, true);
  }
  return ERR_SUCCESS;
}

Err splitFacesWithMultipleOuterLoops(Geometry* geom) {
  if (!geom) return ERR_SUCCESS;
  geom->normalize(NormalizeGeometryPredicate(), /*keepFaceOrder=*/false);
  Arr<Face*> faces;
  for (ActiveFaceIter it(geom); !it.isDone(); it.increment()) faces.append(it.data());
  for (int i = faces.size() - 1; i >= 0; --i) {
    if (splitDisjointContoursIntoSeparateFaces(faces[i], geom, /*keepFirstOnFace=*/true, /*addToGeometry=*/true)) {
      geom->removeAll();
      return A_FAIL(ERR_FAILURE, 8, "Failed to splitDisjointContoursIntoSeparateFaces");
    }
  }
  return ERR_SUCCESS;
}

// Directions

Err findDirectedFaces(Geometry const* geom, double const direction[3], bool withoutPlugs, bool twoSided,
                      Arr<Face const*>* faces) {
  if (faces) faces->clear();
  if (!geom || !direction || !faces) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to findDirectedFaces.");
  XYZ viewDir = -XYZ(direction);
  if (viewDir.unit()) return ERR_BAD_ARGUMENTS;
  for (ConstActiveFaceIter it(geom); !it.isDone(); it.increment()) {
    Face const* const face = it.data();
    if (!isBackFacingEnvlp(face, viewDir, twoSided)) continue;
    bool isPlug = false;
    if (withoutPlugs && faceIsOnInnerLoopOfAnAdjacentFace(face, &isPlug)) return ERR_FAILURE;
    if (!isPlug) faces->append(face);
  }
  return ERR_SUCCESS;
}

bool isBackFacingEnvlp(Face const* face, double const viewDir[3], bool twoSided) {
  if (face->isPlanar()) return face->isBackFacingPlane(viewDir, /*allowFlagged=*/twoSided, /*wideFlags=*/false);

  Envelope envelope;
  if (face->getEnvelope(&envelope)) return false;
  bool const countsFromBehind = twoSided && face->isFlagSet(GF_TWO_SIDED);
  auto const isBackFacingAt = [&](UV const& uv) {
    XYZ normal;
    face->evaluate(uv, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
    double const cosine = vecDot(viewDir, normal);
    return cosine < -TENTH_DEGREE || (countsFromBehind && cosine > TENTH_DEGREE);
  };

  TessEpsCntrl const tol;
  UV const low = envelope[0], size = UV(envelope[1]) - low;
  bool anyInside = false;
  for (UV const& place : {UV(0.48, 0.48), UV(0.21, 0.71), UV(0.21, 0.21), UV(0.71, 0.71), UV(0.71, 0.21)}) {
    UV const uv(low.u + place.u * size.u, low.v + place.v * size.v);
    PntWithinState state = PNT_OUTSIDE;
    if (face->isPntWithinFace(uv, tol.getVertexEps(), &state)) {
      A_WARN(8, "isBackFacingEnvlp needs an error return!");
    } else if (state == PNT_INSIDE) {
      anyInside = true;
      if (isBackFacingAt(uv)) return true;
    }
  }
  if (anyInside) return false;
  UV inside;
  return findAPointInsideFace(face, inside, tol) || isBackFacingAt(inside);
}
