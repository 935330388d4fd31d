// The draw context through which a view is printed or exported without its hidden lines.
#pragma once

#include <cstdint>
#include <utility>

#include "VHLR/bsp/DrawnAttributes.h"
#include "VHLR/printing/ViewportObjList.h"
#include "pictor/draw/GContext.h"
#include "pictor/draw/GContextInfoGdi.h"
#include "pictor/nodes/brep/FacetedTopology.h"

class GOutputVhlrPrint;
class GProcessorVhlr;

enum GContextVhlrOperation : int {
  VhlrOpDraw = 800,
  VhlrOpStore = 801,
  VhlrOpDrawAndStore = 802,
  VhlrOpRestore = 803  // draws what was stored
};

// Stands in front of the host's own context. Each view is drawn into it twice: in the first pass its faces are collected,
// in the second its lines are traced against them. The host receives what is visible, within the brackets of the elements
// that it belongs to.
// On the page y points up, a larger z is nearer to the eye, and perspectives are divided out.
class GContextVhlr : public GContext {
 public:
  explicit GContextVhlr(GContext* host);  // not owned
  ~GContextVhlr() override;

  // Attributes: the host's first, then kept.
  GRenderResults drawColorNode(GColorRenderNode const& node) override;
  GRenderResults drawLineWidthNode(GLineWidthRenderNode const& node) override;
  GRenderResults drawLinePatternNode(GLinePatternRenderNode const& node) override;
  GRenderResults drawCommAttrNode(GCommAttrRenderNode const& node) override;
  GRenderResults drawMaterialNode(GMaterialRenderNode const& node) override;
  GRenderResults drawMatrixNode(GMatrixRenderNode const& node) override;
  GRenderResults drawClippingNode(GClippingRenderNode const& node) override;
  GRenderResults drawStyleNode(GStyleRenderNode const& node) override;

  // Brackets.
  GRenderResults drawCanvasNodeBegin(GCanvasRenderNode const& node) override;
  GRenderResults drawCanvasNodeEnd(GCanvasRenderNode const& node) override;
  GRenderResults drawViewportPassNodeBegin(GViewportPassRenderNode const& node) override;
  GRenderResults drawViewportPassNodeEnd(GViewportPassRenderNode const& node) override;
  GRenderResults drawViewportNodeBegin(GViewportRenderNode const& node) override;
  GRenderResults drawViewportNodeEnd(GViewportRenderNode const& node) override;
  GRenderResults drawElementNodeBegin(GElementRenderNode const& node) override;
  GRenderResults drawElementNodeEnd(GElementRenderNode const& node) override;
  GRenderResults drawGroupNodeBegin(GGroupRenderNode const& node) override;
  GRenderResults drawGroupNodeEnd(GGroupRenderNode const& node) override;

  GColorRenderNode const& getColorNode() const override { return m_crInfo.colorNode(); }
  GLineWidthRenderNode const& getLineWidthNode() const override { return m_crInfo.lineWidthNode(); }
  GLinePatternRenderNode const& getLinePatternNode() const override { return m_crInfo.linePatternNode(); }
  GCommAttrRenderNode const& getCommAttrNode() const override { return m_crInfo.commAttrNode(); }
  GMaterialRenderNode const& getMaterialNode() const override { return m_crInfo.materialNode(); }
  GClippingRenderNode const& getClippingNode() const override { return m_crInfo.clippingNode(); }
  GStyleRenderNode const& getStyleNode() const override { return m_crInfo.styleNode(); }
  GOutput* output() override;
  GOutput* solidOutput() override;

  // Geometry.
  GRenderResults drawVisiNode(GVisiRenderNode const& node) override;
  GRenderResults drawGeomNode(GGeomRenderNode const& node) override;
  GRenderResults drawTextNode(GTextRenderNode const& node) override;
  GRenderResults drawRichTextNode(GRichTextRenderNode const& node) override;
  GRenderResults drawImageNode(GImageRenderNode const& node) override;
  GRenderResults drawImposterNode(GImposterRenderNode const& node) override;
  GRenderResults drawDirectContext3DNode(GDirectContext3DRenderNode const& node) override;
  uint32_t getAuxOperations() const override;

  void clearBackground(CRect const& rect, uint32_t color) override;
  void drawBackground(ARasterImage* image, CRect const& from, CRect const& to, VectorizationType type) override;
  int getAPIType() const override { return 5; }
  void setViewRect(int width, int height) override;
  void setDpi(double dpi) override;
  void setContextType(int type) override;
  void setCanvasAlgoType(int type) override;
  void* storeState() override { return nullptr; }
  void flush() override;
  void reset() override;
  void drawBegin() override;
  void drawEnd() override;
  // Hides what lies outside the viewport's crop polygon.
  void drawNonRectangularCropRegion(SiftLayer layer) override;
  CDC* getDC() const override { return nullptr; }

  GContextVhlrOperation getOperation() const { return m_operation; }
  void setOperation(GContextVhlrOperation operation) { m_operation = operation; }
  bool getDrawData() const { return m_operation == VhlrOpDraw || m_operation == VhlrOpDrawAndStore; }
  bool getStoreData() const { return m_operation == VhlrOpStore || m_operation == VhlrOpDrawAndStore; }
  bool getRestoreData() const { return m_operation == VhlrOpRestore; }
  bool getExport() const { return getCanvasAlgoType() == CANVAS_ALGO_EXPORT; }

  int getDrawPass() const { return m_drawPass; }  // 0: faces, 1: lines
  void setDrawPass(int pass) { m_drawPass = pass; }
  bool getDrawLines() const { return m_drawPass == 1; }
  bool getDisableLines() const { return m_disableLines; }
  void setDisableLines(bool on) { m_disableLines = on; }
  bool getDisableTriangles() const { return m_disableTriangles; }
  void setDisableTriangles(bool on) { m_disableTriangles = on; }
  bool getForceTransparent() const { return m_forceTransparent; }
  void setForceTransparent(bool on) { m_forceTransparent = on; }
  // For plans and elevations: without it edges at the back of a body are drawn as well, over those at its front. Not for
  // perspectives: it hides outlines of round bodies that run close beside a seam.
  bool getMaskCoincidentLines() const { return m_maskCoincidentLines; }
  void setMaskCoincidentLines(bool on) { m_maskCoincidentLines = on; }

  // The layer that is drawn; the first forms ask the viewport.
  bool getModelDefaultPass() const { return getModelDefaultPass(getSiftFlags()); }
  bool getDetailBackgroundPass() const { return getDetailBackgroundPass(getSiftFlags()); }
  bool getDetailForegroundPass() const { return getDetailForegroundPass(getSiftFlags()); }
  bool getRetouchedPass() const { return getRetouchedPass(getSiftFlags()); }
  bool getUnderlayPass() const { return getUnderlayPass(getSiftFlags()); }
  bool getModelDefaultAuxPass() const { return getModelDefaultAuxPass(getSiftFlags()); }
  static bool getModelDefaultPass(SiftLayer layer) { return (layer & SiftModelDefault) != 0; }
  static bool getDetailBackgroundPass(SiftLayer layer) { return (layer & SiftDetailBackground) != 0; }
  static bool getDetailForegroundPass(SiftLayer layer) { return (layer & SiftDetailForeground) != 0; }
  static bool getRetouchedPass(SiftLayer layer) { return (layer & SiftRetouched) != 0; }
  static bool getUnderlayPass(SiftLayer layer) { return (layer & SiftUnderlay) != 0; }
  static bool getModelDefaultAuxPass(SiftLayer layer) { return (layer & SiftModelDefaultAux) != 0; }
  SiftLayer getSiftFlags() const;  // of the viewport info; none without one
  SiftLayer getSiftLayerForList(bool lines) const { return extSiftLayer(getSiftFlags(), lines); }
  static SiftLayer extSiftLayer(SiftLayer layer, bool lines) {
    return layer | (lines ? SiftLinePass : SiftPolygonPass);
  }

  // Without one: the crash call, and one that answers nothing.
  GDrawProvider* getDrawProvider() const;
  GContextInfoGdi const& getCrInfo() const { return m_crInfo; }
  GLineTypeVhlr getCrLineType() const { return m_crLineType; }
  bool getHorizon() const { return m_horizon; }
  int64_t getCrFaceId() const { return m_crFaceId; }
  void setCrFaceId(int64_t id) { m_crFaceId = id; }
  int64_t findCrFaceId() const;                          // the entity number, and the layer in the high half
  double const* getCurveParams(double const params[2]);  // keeps them, and counts the piece
  Arr<double[3]>& getXYZs() { return m_xyzs; }
  Arr<double[3]>& getXYZs2() { return m_xyzs2; }
  Arr<double[2]>& getUVs() { return m_uvs; }

  // The current state as an attribute. Lines of fillings and meshes share theirs until the state changes.
  RefPtr<GLineAttrVhlr> getOrCreateLineAttr();
  RefPtr<GLineAttrVhlr> createLineAttr(GLinePatternVhlr* pattern, bool isCoveredByOwnFace = false) const;
  RefPtr<GPolymeshAttrVhlr> createPolymeshAttr() const;
  GLineWidthRenderNode createLineWidthNode(float width) const;  // for the host

  void localToPage(double const pnt[3], double out[3]) const;
  void pageToLocal(double const pnt[3], double out[3]) const;
  void pageToLocal(Arr<double[3]> const& points, Arr<double[3]>* out) const;
  double localToPage(double length) const;
  // Of a length at a point: by its distance from the eye.
  double localToPage(double length, double const pnt[3]) const;
  double pageToLocal(double length, double const pnt[3]) const;

  // Whether the point, or some of a square of that size around it, is in front of the faces of the layer.
  bool getPointVisible(double const pnt[3], double size, SiftLayer layer);
  // False with the parameters 0 and 1 for what has none.
  static bool getCurveEnds(GContextVhlrViewportObj const& obj, double params[2]);
  // By entity numbers, for the current viewport and layer.
  void setTagsVisibility(int entId);
  bool getTagsVisibility(int entId) const;

  // The way back: what is visible, in page coordinates. Drawn on the host, stored or both. One call at a time.
  void drawLineOwner(GLineAttrVhlr* attr, uint32_t color, Arr<double[3]> const& points, double const params[2]);
  void drawRegionOwner(GPolymeshAttrVhlr* attr, uint32_t color, Arr<int> const& counts, Arr<double[3]> const& points,
                       Arr<double[2]> const& uvs);
  // Around a group of these calls: save the host's attributes and restore them.
  void preDrawLines();
  void postDrawLines();
  void preDrawPolygons();
  void postDrawPolygons();

 private:
  friend class GOutputGdiVhlr;
  friend class GSolidOutputGdiVhlr;

  // A tag brings these with it. Its things are stored with those of the layer that it is drawn in.
  static constexpr uint32_t TAG_LAYERS = 0x1840;

  void findViewEps();
  RefPtr<GViewportAttrVhlr> createViewportAttr() const;
  // The engine of a view, from its first pass to the end of its second.
  void createProcessor(CRect const& rect);
  void beginTracing();
  void endPolygonPass(SiftLayer pass);
  void endLinePass(SiftLayer pass);
  void replayList();  // what was stored of the viewport

  // From the drawing code, in local coordinates.
  void drawLine(double const p0[3], double const p1[3], double const params[2]);
  void drawPolyline(Arr<double[3]> const& points, double const params[2], double const fractions[2], bool filled);
  void drawPoint(double const pnt[3]);
  void drawPointCloud(GContextPointCloudDrawInfo const&) {}
  void drawPolymesh(FacetedTopology const* mesh);
  void drawRegion(Arr<int> const& counts, Arr<double[3]> const& points);
  void drawOutline(Outline const& outline);
  void drawBitmap(GContextBitmapDrawInfo const& info);

  void drawLineOnHost(GLineAttrVhlr const& attr, uint32_t color, Arr<double[3]> const& points, double const params[2]);
  void drawRegionOnHost(GPolymeshAttrVhlr const& attr, uint32_t color, Arr<int> const& counts,
                        Arr<double[3]> const& points);
  // Of the current viewport; made if need be. Null when its file can't be read.
  GContextVhlrViewportObjList* getListOfElement(GElementAttrVhlr const& attr, bool lines);

  // False when lines are not traced now. An export then sends what was stored of the entity.
  bool canTraceLines();
  bool isHiddenByFacets(GLineAttrVhlr const& attr) const;
  void lineToPage(GLineAttrVhlr const& attr, double const pnt[3], double out[3]);
  // Whether the middle of a piece of a face's outline lies behind the face.
  bool isCoveredOutline(double const p0[3], double const p1[3]);
  void drawFilledPolygon(Arr<double[3]> const& points);
  void findPagePoints(Arr<double[3]> const& points);
  // Of a mesh. Whether it takes its surface parameters along.
  bool findPagePointsAndParams(FacetedTopology const& mesh, GPolymeshAttrVhlr const& attr);
  // Whether some of a square on the page can be seen.
  bool isSquareVisible(XYZ const& centre, double size);

  // The owner is the element that the things count as part of.
  RefPtr<GElementAttrVhlr> createElementAttr(GContextElementInfo const& info, GContextElementInfo& owner);
  // Keep the host's open element that of the things it receives.
  void drawElementOwnerBegin(GContextElementInfo* info);
  void drawElementOwnerEnd();

  // Around an object: set what the attributes of its lines and faces take over.
  void drawObjRenderNodeBegin(GObjRenderNode const& node);
  void drawObjRenderNodeEnd(GObjRenderNode const& node);
  void beginInnerNode();  // of what isn't drawn inside another object
  void drawCurveBegin(GNode const* node);
  void drawCurveEnd();
  void drawEdgeBegin(GEdge const* edge);
  void drawEdgeEnd();
  void drawFaceBegin(GFace const* face);
  void drawFaceEnd();
  void drawFaceFillingBegin();
  void drawFaceFillingEnd();
  void drawFaceSilhouetteBegin();
  void drawFaceSilhouetteEnd();
  void drawPolymeshBegin();
  void drawPolymeshEnd();
  void drawImageBegin();
  void drawImageEnd();
  void drawBitmapBegin();
  void drawBitmapEnd();
  void drawTextBegin();
  void drawTextEnd();
  void drawTagBegin(SiftLayer layer);
  void drawTagEnd();

  GRenderResults drawGeomNodeImpl(GGeomRenderNode const& node);
  // Whether an export has no use for the node in this pass; sends what was stored of it.
  bool exportInsteadOfDrawing(GGeomRenderNode const& node);
  void setLevelOfDetail(GGeomRenderNode const& node);
  GRenderResults drawImageNodeImpl(GImageRenderNode const& node);

  // What was stored of the current entity goes to the host as nodes that are trimmed to their visible parts. Without a
  // node, or where a part has no such node, as lines and regions.
  void exportEnt(GGeomRenderNode const* node);
  void trimGeomNode(GGeomRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportCurveNode(GCurveRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportEdgeNode(GFaceEdgeRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportPolylineNode(GPolylineRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportPolymeshNode(GPolymeshRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportPolymeshBoundaryNode(GPolymeshBoundaryRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportPolymeshInternalEdgesNode(GPolymeshInternalEdgesRenderNode const& node,
                                       GContextVhlrViewportExportObj const& obj);
  void exportPolymeshSilhouettesNode(GPolymeshSilhouettesRenderNode const& node,
                                     GContextVhlrViewportExportObj const& obj);
  void exportFaceNode(GFaceRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportFaceFillingNode(GFaceFillingRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportPointNode(GPointRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportPolyNode(GContextVhlrViewportExportObj const& obj);
  void exportGeomNode(GGeomRenderNode const& node, GContextVhlrViewportExportObj const& obj);
  void exportLineAttrNode(GContextVhlrViewportObjListContext const& state);
  void exportMeshAttrNode(GContextVhlrViewportObjListContext const& state);

  void addCropMask(FacetedTopology const& mask);

  // Null when there is none, or when its file can't be read.
  GContextVhlrViewportObjList* getObjList(ViewportListMap& lists, ElementId viewport, SiftLayer layer, bool create);
  GContextVhlrViewportObjList* getObjList(ElementId viewport, SiftLayer layer, bool lines, bool create);
  // Move the lists of a viewport to their files.
  void saveList(ViewportListMap& lists, ElementId viewport);
  void saveLists(ElementId viewport);
  // Remove the files.
  void deleteList(ViewportListMap& lists);
  void deleteLists();

  GContextInfoGdi m_crInfo;
  // From the first pass over a viewport to the end of the second.
  Owner<GOutputVhlrPrint> m_outputVhlr;
  Owner<GProcessorVhlr> m_processor;

  double m_curveParams[2] = {0, 0};
  double m_viewEps = PAGE_EPS;
  double m_viewXYEps = PAGE_EPS;
  int64_t m_crFaceId = 0;
  GFace const* m_crFace = nullptr;
  GEdge const* m_crEdge = nullptr;
  int m_groupDepth = 0;
  bool m_horizon = false;
  int m_curvePieceIndex = 0;
  int m_curveDepth = 0;
  int m_imageCount = 0;            // in the viewport
  int m_providerElementCount = 0;  // elements that the provider classifies
  GLineTypeVhlr m_crLineType = VhlrLineCurve;
  GContextVhlrOperation m_operation = VhlrOpDraw;
  int m_drawPass = 0;

  RefPtr<GLineAttrVhlr> m_crLineAttr;
  RefPtr<GElementAttrVhlr> m_crElementAttr;
  RefPtr<GElementAttrVhlr> m_outerElementAttr;  // of the element around the outermost tag
  RefPtr<GLinePatternVhlr> m_crLinePattern;
  RefPtr<GLinePatternVhlr> m_solidLinePattern;
  RefPtr<GContextElementInfo> m_crElementOwner;  // open on the host
  RefPtr<GContextElementInfo> m_crElementInfo;
  RefPtr<GViewportAttrVhlr> m_viewportAttr;

  ViewportListMap m_lineLists;
  ViewportListMap m_polygonLists;
  crs::Map<std::pair<int, int>, crs::Set<int>> m_visibleTags;  // by viewport and layer

  bool m_disableLines = false;
  bool m_disableTriangles = false;
  bool m_paintObjects = false;
  bool m_forceTransparent = false;
  bool m_crElementFlag = false;  // the element goes to the host as it is
  bool m_maskCoincidentLines = false;

  // Scratch, empty between calls.
  Arr<double[3]> m_xyzs;
  Arr<double[3]> m_xyzs2;
  Arr<double[2]> m_uvs;

  GColorRenderNode m_savedColorNode;
  GCommAttrRenderNode m_savedCommAttrNode;
  GLineWidthRenderNode m_savedLineWidthNode;
  GLinePatternRenderNode m_savedLinePatternNode;
  GZBufferAttrRenderNode m_savedZBufferAttrNode;
};
