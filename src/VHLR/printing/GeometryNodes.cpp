// Geometry is drawn through the context's own output, which leads to the hidden-line engine. An export sends what was
// stored of it in an earlier run.
#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/PrintingModes.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/DrawDebugModes.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlr";

// While m_crElementFlag is set the node goes to the host; otherwise drawGeomNodeImpl exports or
// draws it. The early return comes before drawObjRenderNodeBegin, so that no begin is left without
// its end.
GRenderResults GContextVhlr::drawGeomNode(GGeomRenderNode const& node) {
  bool const isPassedThrough = m_crElementFlag;
  if (isPassedThrough && getExport() && !getRestoreData()) return GRenderOk;
  drawObjRenderNodeBegin(node);
  GRenderResults const result = isPassedThrough ? m_host->drawGeomNode(node) : drawGeomNodeImpl(node);
  drawObjRenderNodeEnd(node);
  return result;
}

GRenderResults GContextVhlr::drawGeomNodeImpl(GGeomRenderNode const& node) {
  if (getExport() && exportInsteadOfDrawing(node)) return GRenderOk;
  setLevelOfDetail(node);
  // The kind is the index into the table of drawing functions, so one from RK_COUNT on would read
  // past its end. Such a node draws nothing and still gives GRenderOk.
  if (node.getKind() < RK_COUNT) g_GRenderNode_getDrawData[node.getKind()](node, this);
  return GRenderOk;
}

// True means that the node is finished and must not be drawn. A node with neither the triangle nor
// the line bit is drawn as usual; with both bits it counts as triangles, and m_disableLines has no
// say.
bool GContextVhlr::exportInsteadOfDrawing(GGeomRenderNode const& node) {
  bool const isForTriangles = (node.header & RC_TRIANGLES) != 0;
  if (!isForTriangles && !(node.header & RC_LINES)) return false;
  if (isForTriangles ? m_disableTriangles : m_disableLines) {
    exportEnt(&node);
    return true;
  }
  // Reached only while this kind is not disabled. A filling in a style that keeps the background
  // is then dropped: the result is true although nothing was exported.
  bool const isFilling = !isForTriangles && (node.header & RC_FILLINGS);
  return isFilling && (getStyleNode().flags & GStyleRenderNode::SF_KEEP_BACKGROUND);
}

void GContextVhlr::setLevelOfDetail(GGeomRenderNode const& node) {
  int const level = DebugModes::DontUseLODInVhlr.isSet() ? 0 : LODManager::findLod(getGView(), getDpi());
  GLod lod;
  // The low four bits of the level go to bits 20 to 23: level 3 adds 0x300000. The comparison with
  // the default below uses the whole level.
  lod.word = GLod::LOD_DRAWING | GLod::LOD_ALWAYS | (level & 0xF) << 20;
  auto const setFlag = [&](uint32_t flag, bool on) {
    if (on) lod.word |= flag;
  };
  setFlag(GLod::LOD_TRIANGLES, (node.header & RC_TRIANGLES) != 0);
  setFlag(GLod::LOD_PAPER_SPACE, !DebugModes::DontUsePaperSpaceVhlrForPrint.isSet());
  setFlag(GLod::LOD_FINER_THAN_DEFAULT, level > LODManager::getDefaultFaceLod());
  setFlag(GLod::LOD_EXPORT, getExport());
  lod.adjustForForcedLodSettings();
  getGeomContext()->lod = lod;
}

// What was stored

void GContextVhlr::exportEnt(GGeomRenderNode const* node) {
  // A lookup creates no list, so the result is null where none exists for this viewport and layer;
  // hence the checks below.
  auto const findList = [&](bool lines) -> GContextVhlrViewportObjList const* {
    return getObjList(getViewportInfo()->viewportId, getSiftLayerForList(lines), lines, /*create=*/false);
  };
  bool const trimsNode = node && !DebugModes::Use2PassExportExploded.isSet();
  if (trimsNode && (node->header & RC_FILLINGS)) {
    // The regions of a filled face are stored as its own.
    if (auto const* const list = findList(/*lines=*/true)) {
      auto const& regions = list->findByFaceId(m_crFaceId);
      for (int i = 0; i < regions.size(); ++i) trimGeomNode(*node, *regions[i]);
    }
  }
  // The entity number is the key, so entities have to be numbered as they were when the objects
  // were stored. For a filling, these objects come in addition to the regions above.
  auto const* const list = findList(getDrawLines());
  if (!list) return;
  auto const& objs = list->findByEntId(getNumEnt());
  for (int i = 0; i < objs.size(); ++i) {
    if (trimsNode)
      trimGeomNode(*node, *objs[i]);
    else
      exportPolyNode(*objs[i]);
  }
}

// The kind alone justifies each cast, so a new case must name the class that its nodes really
// have. The cases that call exportPolyNode send the stored object and make no use of the node.
void GContextVhlr::trimGeomNode(GGeomRenderNode const& node, GContextVhlrViewportExportObj const& obj) {
  switch (node.getKind()) {
    case RK_CURVE:
    case RK_TRIMMED_CURVE:
    case RK_CURVE_25:
    case RK_CURVE_26:
      return exportCurveNode(static_cast<GCurveRenderNode const&>(node), obj);
    case RK_POLYLINE:
      return exportPolylineNode(static_cast<GPolylineRenderNode const&>(node), obj);
    case RK_POLYMESH:
      return exportPolymeshNode(static_cast<GPolymeshRenderNode const&>(node), obj);
    case RK_MESH_SILHOUETTES:
      return exportPolymeshSilhouettesNode(static_cast<GPolymeshSilhouettesRenderNode const&>(node), obj);
    case RK_MESH_BOUNDARY:
      return exportPolymeshBoundaryNode(static_cast<GPolymeshBoundaryRenderNode const&>(node), obj);
    case RK_MESH_INTERNAL_EDGES:
      return exportPolymeshInternalEdgesNode(static_cast<GPolymeshInternalEdgesRenderNode const&>(node), obj);
    case RK_FACE:
      return exportFaceNode(static_cast<GFaceRenderNode const&>(node), obj);
    case RK_FACE_SILHOUETTES:
    case RK_POLYCURVE:
      return exportPolyNode(obj);
    case RK_FACE_EDGE:
    case RK_TRIMMED_FACE_EDGE:
      return exportEdgeNode(static_cast<GFaceEdgeRenderNode const&>(node), obj);
    case RK_FACE_FILLING:
      return exportFaceFillingNode(static_cast<GFaceFillingRenderNode const&>(node), obj);
    case RK_POINT:
      return exportPointNode(static_cast<GPointRenderNode const&>(node), obj);
    default:
      A_WARN(8, "Unsupported type of GeomNode. Export raw data.");
      return exportPolyNode(obj);
  }
}

bool GContextVhlr::getCurveEnds(GContextVhlrViewportObj const& obj, double params[2]) {
  // Filled in first, so that the caller has values even when the object is neither a line nor a
  // polyline and the result is false.
  std::copy_n(GOutput::g_params, 2, params);
  switch (obj.getType()) {
    case GContextVhlrViewportObj::VOT_LINE:
      std::copy_n(static_cast<GContextVhlrViewportLine const&>(obj).m_params, 2, params);
      return true;
    case GContextVhlrViewportObj::VOT_POLYLINE:
      std::copy_n(static_cast<GContextVhlrViewportPolyline const&>(obj).m_params, 2, params);
      return true;
    default:
      return false;
  }
}
