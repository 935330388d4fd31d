#include "VHLR/quadtree/run/GRepCollectorVHLR.h"

#include "VHLR/quadtree/run/CollectObjects.h"
#include "VHLR/quadtree/run/InstanceRecords.h"
#include "VHLR/quadtree/run/VHLRRunState.h"
#include "VHLR/shared/CurvePoints.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "VHLR\\VHLRutil";

template <class T>
static T* as(GNode* node) {
  return node->isKindOf(T::s_GetARunTimeClass()) ? static_cast<T*>(node) : nullptr;
}

GRepCollectorVHLR::GRepCollectorVHLR(ViewRegistryVHLR* registry, GRep* root, OwnerArr<HolderVHLR>* holders,
                                     Trf const* viewTrf, GInstanceVHLR* owner, GInstanceVHLR* context, bool retouched,
                                     Pick const& pick, OwnerArr<LineVHLR>* lines, OwnerArr<FaceVHLR>* faces,
                                     OwnerArr<GInstanceVHLR>* nested, Arr<ElementId>* ids, AuxDataVHLR* view, Mode mode,
                                     Arr<GInstanceVHLR*>* pending, VHLRProgressIndicator* progress)
    : m_registry(registry),
      m_holders(holders),
      m_viewTrf(viewTrf),
      m_owner(owner),
      m_context(context),
      m_retouched(retouched),
      m_isMarked(context && context->hasFlag(GInstanceVHLR::MARKED)),
      m_pick(pick),
      m_lines(lines),
      m_faces(faces),
      m_nested(nested),
      m_ids(ids),
      m_view(view),
      m_mode(mode),
      m_pending(pending),
      m_progress(progress) {
  A_REQUIRE(registry && root);
  getVHLRRunState().m_instanceDepth = 0;
  collectGroup(root);
  if (mode != MODE_BUILD) return;
  for (int i = m_lines->size() - 1; i >= 0; --i) (*m_lines)[i]->findNeighbourFace(m_faceMap);
}

// The tree

void GRepCollectorVHLR::collectGroup(GNode* node) {
  GGroup* const group = node && node->getVisibleType() == VT_VISIBLE ? as<GGroup>(node) : nullptr;
  if (!group || m_view->isExcluded(group)) return;
  TemporaryValueSetter<bool> const mark(m_isMarked, isMarked(group));
  bool const isPushed = m_pick.pushTag(group->getTag());
  Arr<GNode*> detached;
  for (int i = 0; i < group->numSubNodes(); ++i)
    if (GNode* const sub = group->getSubNode(i)) collectSubNode(sub, group, detached);
  if (m_mode == MODE_STRIP)
    for (int i = detached.size() - 1; i >= 0; --i) Owner<GNode> const gone(group->detachSubNode(detached[i]));
  if (isPushed) m_pick.popTag();
}

void GRepCollectorVHLR::collectSubNode(GNode* node, GGroup* group, Arr<GNode*>& detached) {
  if (m_view->isExcluded(node)) {
    detached.append(node);
    return;
  }
  TemporaryValueSetter<bool> const mark(m_isMarked, isMarked(node));
  VisibleType const visibleType = node->getVisibleType();
  if (Geometry* const geom = as<Geometry>(node)) {
    if (visibleType != VT_VISIBLE && visibleType != VT_3) {
      detached.append(node);
      return;
    }
    bool const isPushed = m_pick.pushTag(geom->getTag());
    collectGeometry(geom);
    if (isPushed) m_pick.popTag();
    return;
  }
  if (GFilter const* const filter = as<GFilter>(node))
    if (!filter->isGoodView(*m_view->updateAndGetGFilterTestData())) return;
  if (visibleType == VT_VISIBLE)
    collectVisible(node, group, detached);
  else if (visibleType != VT_TAG)
    detached.append(node);
  else if (GGTag* const tag = as<GGTag>(node))
    collectTag(tag, detached);
}

void GRepCollectorVHLR::collectTag(GGTag* tag, Arr<GNode*>& detached) {
  if (m_view->isPerspective()) {
    detached.append(tag);
    return;
  }
  if (m_owner) m_owner->setFlag(GInstanceVHLR::HAS_TAGS);
  if (tag->shouldCheckVisibility() && makesObjects(tag)) add(createGTagFaceVHLR(m_owner, tag), *m_faces);
}

void GRepCollectorVHLR::collectVisible(GNode* node, GGroup* group, Arr<GNode*>& detached) {
  if (GCurve* const curve = as<GCurve>(node)) {
    if (makesObjects(curve)) collectGCurve(curve, group);
  } else if (GPolyLine* const polyline = as<GPolyLine>(node)) {
    if (makesObjects(polyline)) collectGPolyLine(polyline, group);
  } else if (GPolyMesh* const mesh = as<GPolyMesh>(node)) {
    if (makesObjects(mesh)) collectGPolyMesh(mesh);
  } else if (GTavLink* const link = as<GTavLink>(node)) {
    if (makesObjects(link) && m_pending) collectLink(link);
  } else if (GText* const text = as<GText>(node)) {
    if (m_view->isPerspective())
      detached.append(text);
    else if (makesObjects(text))
      add(createTextFaceVHLR(m_owner, text), *m_faces);
  } else if (GArray* const array = as<GArray>(node)) {
    if (makesObjects(array) && expandsInstance(*array)) collectGArray(array);
  } else if (GInstance* const instance = as<GInstance>(node)) {
    if (makesObjects(instance) && expandsInstance(*instance)) collectGInstance(instance);
  } else {
    collectGroup(node);
  }
}

bool GRepCollectorVHLR::isMarked(GNode const* node) const {
  GDrawProvider const* const provider = m_view->getDrawProvider();
  return m_isMarked || (provider && provider->isMarkedNode(m_view->getDBView(), node));
}

bool GRepCollectorVHLR::makesObjects(GNode const* node) {
  if (m_mode == MODE_IDS && m_ids && node->getTag() != -1) m_ids->append(ElementId(node->getTag()));
  return m_mode == MODE_BUILD || m_mode == MODE_REBUILD;
}

template <class T, class Base>
T* GRepCollectorVHLR::add(Owner<T> object, OwnerArr<Base>& objects, uint32_t flags) {
  T* const added = object.get();
  added->setFlag(ObjectBaseVHLR::MARKED, m_isMarked);
  added->setFlag(flags);
  objects.append(std::move(object));
  return added;
}

// Lines

void GRepCollectorVHLR::collectGCurve(GCurve* curve, GGroup* group) {
  int count = 0;
  if (curve->getNumTessPnts(TessellationTols(getDefaultTessTol()), &count) || count < 2) return;
  GGroup* const parent = m_mode == MODE_REBUILD ? group : nullptr;
  auto const addLine = [&](uint32_t flags) {
    return add(createGCurveVHLR(m_owner, /*ownerFace=*/nullptr, curve, parent), *m_lines, LineVHLR::FROM_NODE | flags);
  };
  RetouchTableRec const* const record = findRetouchRecord(curve, RetouchTableKey::PP_NODE);
  addLine(record ? LineVHLR::EXCLUDED : 0);
  if (record) collectRetouchSegments(*record, /*currentStyleFlag=*/0, addLine);
}

void GRepCollectorVHLR::collectGPolyLine(GPolyLine* polyline, GGroup* group) {
  if (polyline->getNumCoords() < 2) {
    A_WARN(8, "Empty GPolyLine in VHLR");
    return;
  }
  GGroup* const parent = m_mode == MODE_REBUILD ? group : nullptr;
  add(createGPolyLineVHLR(m_owner, m_context, /*ownerFace=*/nullptr, polyline, parent), *m_lines, LineVHLR::FROM_NODE);
}

void GRepCollectorVHLR::collectGPolyMesh(GPolyMesh* mesh) {
  FacetFaceVHLR* const face = add(createFacetFaceVHLR(m_owner, mesh), *m_faces);
  RefPtr<SharedMeshVHLR> const shared(new SharedMeshVHLR(mesh));
  auto const& facets = shared->m_edgeMap.m_facets;
  for (auto it = facets.begin(); it != facets.end(); it = facets.upper_bound(it->first))
    add(createFacetEdgeVHLR(m_owner, face, it->first.first, it->first.second, shared.get()), *m_lines,
        LineVHLR::FROM_NODE);
}

// Instances

bool GRepCollectorVHLR::expandsInstance(GInstance const& instance) const {
  GNode* const symbol = m_pending ? instance.getSymbolGRep(m_view->getDBView()) : nullptr;
  return symbol && as<GRep>(symbol);
}

void GRepCollectorVHLR::addNested(Owner<GInstanceVHLR> record) {
  m_pending->append(record.get());
  m_nested->append(std::move(record));
}

static Pick getPickOfInstance(Pick pick, GInstance const& instance) {
  (void)pick.pushTag(instance.getTag());
  pick.setInstance();
  return pick;
}

void GRepCollectorVHLR::collectGInstance(GInstance* instance) {
  Owner<GInstanceVHLR> record = createNestedInstance(*m_view, instance, m_owner, instance->getTrf(), m_retouched,
                                                     getPickOfInstance(m_pick, *instance));
  record->setFlag(GInstanceVHLR::MARKED, m_isMarked);
  addNested(std::move(record));
}

void GRepCollectorVHLR::collectGArray(GArray* array) {
  Trf trf = array->getTrf();
  moveInDrawingOrder(trf, *array, m_owner->m_layer, m_view->getDir());
  for (int i = 0; i < array->getNumCopies(); ++i) {
    Owner<GInstanceVHLR> record(new GInstanceVHLR(m_view, array, m_owner->m_layer, m_owner, trf, m_view->getDir(),
                                                  m_view->getCutPlaneOrigin(), m_retouched,
                                                  getPickOfInstance(m_pick, *array)));
    record->setFlag(GInstanceVHLR::ARRAY_COPY);
    record->setArrayTrf(trf);
    addNested(std::move(record));
    Trf::concatTrf(trf, array->getStepTrf(), &trf);  // a step is one of the symbol's space
  }
}

void GRepCollectorVHLR::collectLink(GTavLink* link) {
  A_REQUIRE(m_holders && m_viewTrf);
  AuxDataVHLR* view = m_registry->find(link);
  if (!view) {
    view = link->genVHLRGReps(m_view->getDrawProvider());
    if (!view) return;
    m_registry->add(link, view);
    view->assignCollectedData(*m_view);
  }
  Trf trf;
  Trf::concatTrf(*m_viewTrf, link->getTrf(), &trf);
  OwnerArr<GInstanceVHLR> records;
  createInstanceRecords(*view, trf, getUnderlayTrf(*m_view, trf), records);
  if (m_progress) m_progress->beginPhase(VHLRProgressIndicator::PHASE_COLLECT_LINK, records.size());
  for (int i = 0; i < records.size() && (!m_progress || m_progress->step()); ++i)
    collectRecord(*m_registry, std::move(records.slot(i)), *m_holders, /*isLinked=*/true, m_progress);
}

// Bodies

void GRepCollectorVHLR::collectGeometry(Geometry* geom) {
  if (m_mode == MODE_STRIP) return;
  bool const wantsObjects = makesObjects(geom);
  for (GFaceIter it(geom); !it.isDone(); it.increment()) {
    GFace* const face = it.current();
    if (!face) continue;
    if (!wantsObjects) {
      (void)makesObjects(face);  // notes the tag
      continue;
    }
    collectFace(face, geom, /*isRegionBase=*/face->numFaceRegions() > 0);
    for (GFaceRegionIter region(face); !region.isDone(); region.increment()) {
      if (region.current())
        collectFace(region.current(), geom, /*isRegionBase=*/false);
      else
        A_WARN(8, "Invalid face region.");
    }
  }
}

// A face can be made not to hide what is behind it, unless it has a solid filling.
static bool isHiding(GFace const& face) {
  constexpr uint32_t NEVER_HIDING = 0x60000000;
  if (face.isFlagSet(NEVER_HIDING)) return false;
  if (!face.isFlagSet(GF_KEEP_BOUNDARY_POINTS)) return true;
  GFilling const* const filling = face.getFilling();
  return filling && (filling->getFlags() & (GFilling::Solid | GFilling::Transparent)) == GFilling::Solid;
}

void GRepCollectorVHLR::collectFace(GFace* gFace, Geometry* geom, bool isRegionBase) {
  if (gFace->getVisibleType() != VT_VISIBLE || !gFace->isActive() || !gFace->getFirstGLoop()) return;
  if (m_view->isExcluded(gFace)) return;
  Face* const face = as<Face>(gFace);
  if (!face) {
    A_WARN(8, "Invalid face.");
    return;
  }
  FaceFaceVHLR* const object = add(createFaceFaceVHLR(m_owner, m_context, face, geom), *m_faces);
  if (!isHiding(*face)) object->setFlag(FaceVHLR::NOT_HIDING);
  if (RetouchTableRec const* const record = findRetouchRecord(face, RetouchTableKey::PP_FACE)) {
    ElementId const style = record->getGStyleId(-1);
    if (style == m_view->getRetouchTable()->m_currentStyleId) {
      object->setFlag(FaceVHLR::IN_CURRENT_STYLE);
    } else {
      object->setFlag(FaceVHLR::IN_OWN_STYLE);
      object->setIndex(style);
    }
  }
  if (isRegionBase) {
    object->setFlag(FaceVHLR::FILLED, false);
    object->setFlag(FaceVHLR::NO_FILLING);
  }
  collectEdges(*object);
  if (m_mode == MODE_BUILD) m_faceMap[face] = object;
}

void GRepCollectorVHLR::collectEdges(FaceFaceVHLR& face) {
  bool const handlesSeams = face.hasFlag(FaceVHLR::IN_OWN_STYLE);
  for (GEdgeLoop const* loop = face.m_face->getFirstGLoop(); loop; loop = loop->m_pNextLoop) {
    if (!loop->m_pNext || loop->m_pNext->isLoop() || !as<Edge>(loop->m_pNext)) {
      A_WARN(8, "The EdgeLoop with invalid topology was found. It possible caused a crash. Ignore.");
      continue;
    }
    for (GEdge* const edge : LoopEdges(*loop)) {
      bool const isSeam = handlesSeams && edge->getTag() < 0;
      // An edge between two faces is taken once.
      if (edge->isPreferredFace(face.m_face) || isSeam || edge->getKind() != 0)
        collectEdge(face, static_cast<Edge*>(edge), isSeam);
    }
  }
}

void GRepCollectorVHLR::collectEdge(FaceFaceVHLR& face, Edge* edge, bool isSeam) {
  auto const addLine = [&](uint32_t flags) {
    return add(createEdgeVHLR(m_owner, m_context, &face, edge, face.m_geom), *m_lines, flags);
  };
  RetouchTableRec const* const record =
      isSeam ? nullptr : findRetouchRecord(edge, RetouchTableKey::getPartFromEdge(edge));
  if (!record) {
    addLine(isSeam ? LineVHLR::EXCLUDED : 0);
    return;
  }
  addLine(m_view->getRetouchTable()->recDrawnInRetouchPass(record) ? LineVHLR::EXCLUDED : LineVHLR::DONE);
  collectRetouchSegments(*record, LineVHLR::IN_CURRENT_STYLE, addLine);
}

// Retouching

template <class MakeLine>
void GRepCollectorVHLR::collectRetouchSegments(RetouchTableRec const& record, uint32_t currentStyleFlag,
                                               MakeLine const& makeLine) {
  ElementId const currentStyle = m_view->getRetouchTable()->m_currentStyleId;
  for (int i = -1; i < record.getNumSegments(); ++i) {
    ElementId style;
    double start, end;
    record.getSegment(i, &style, &start, &end);
    if (style != -1 && style != currentStyle) continue;
    LineVHLR* const line = makeLine(LineVHLR::RETOUCH_SEGMENT | (style == currentStyle ? currentStyleFlag : 0));
    line->m_start = start;
    line->m_end = end;
  }
}
