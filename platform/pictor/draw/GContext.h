// A drawing device, or a layer in front of one.
#pragma once

#include <atomic>
#include <optional>

#include "pictor/draw/GRenderOutput.h"

// Viewport and pass infos hold until the next begin, also after their end nodes: what ends a pass still draws with them.
// The order of the virtual operations is fixed.
class GContext : public GRenderOutput {
 public:
  explicit GContext(GContext* host = nullptr);  // the context behind this one, not owned; null for a device
  ~GContext() override;
  GContext(GContext const&) = delete;
  GContext& operator=(GContext const&) = delete;

  GRenderResults drawViewportPassNodeBegin(GViewportPassRenderNode const& node) override;
  GRenderResults drawViewportPassNodeEnd(GViewportPassRenderNode const& node) override;
  GRenderResults drawViewportNodeBegin(GViewportRenderNode const& node) override;
  GRenderResults drawViewportNodeEnd(GViewportRenderNode const& node) override;

  virtual GView const* getGView() const;  // of the viewport info
  virtual GGeomContext* getGeomContext();
  virtual GContextViewportPassInfo const* getViewportPassInfo() const;  // null before the first pass
  // The number of the object that is being drawn.
  virtual int getNumEnt() const;
  virtual void incNumEnt();
  virtual void setNumEnt(int number);
  virtual void clearBackground(CRect const& rect, uint32_t color);
  virtual void drawBackground(ARasterImage* image, CRect const& from, CRect const& to, VectorizationType type);
  virtual int getAPIType() const;
  virtual void createProjectMatrix();
  virtual void getFrustumFromProjectMatrix();
  virtual void calculateViewPlanes();
  virtual void setViewportInfo(GContextViewportInfo const* info);  // copied; null: none
  virtual GContextViewportInfo const* getViewportInfo() const;     // null: none
  virtual bool isViewportInfoValid() const;
  virtual CRect const& getViewRect() const;
  virtual void setViewRect(int width, int height);
  virtual double getDpi() const;
  virtual void setDpi(double dpi);
  virtual int getContextType() const;
  virtual void setContextType(int type);
  virtual int getCanvasAlgoType() const;
  virtual void setCanvasAlgoType(int type);
  virtual void* storeState();
  virtual void flush();
  virtual void reset();
  virtual void drawBegin();
  virtual void drawEnd();
  virtual void drawSheetBegin();
  virtual void drawSheetEnd();
  virtual void present();
  virtual void setHasNRCR(bool has);
  virtual float getMaterialTransparency() const;
  virtual void getDepthRange(double out[2]) const;
  virtual void setDepthRange(double const in[2]);
  virtual void drawFrameBorder();
  virtual bool ignoreNoPolygonsInPhotoRenderer() const;
  virtual void drawNonRectangularCropRegion(SiftLayer layer);
  virtual bool inFrame() const;
  virtual void beginFrame();
  virtual void endFrame();
  virtual bool inScene() const;
  virtual void beginScene();
  virtual void endScene();
  virtual CDC* getDC() const;

  GContext* getHostContext() const { return m_host; }
  // The nodes that are being drawn, the innermost on top.
  void pushRenderObject(GNode const* object) { m_renderObjects.append(object); }
  void popRenderObject();
  GNode const* topRenderObject() const { return m_renderObjects.empty() ? nullptr : m_renderObjects.back(); }

  enum ContextFlags : uint32_t { CF_KEEP_FIRST_ELEMENT = 0x60, CF_EXPORT_LINES = 0x80 };
  uint32_t getContextFlags() const { return m_contextFlags; }
  void setContextFlags(uint32_t flags) { m_contextFlags = flags; }

  // Counted over all contexts.
  static std::atomic<long> m_numDrawnLines, m_numDrawnTraingles;

 protected:
  GContext* m_host;
  double m_dpi = 600;
  CRect m_viewRect;
  int m_contextType = 0, m_canvasAlgoType = 0;
  std::unique_ptr<GOutput> m_output, m_solidOutput, m_clippedOutput, m_clippedSolidOutput;

 private:
  GGeomContext m_geomContext;
  std::optional<GContextViewportInfo> m_viewportInfo;
  std::optional<GContextViewportPassInfo> m_passInfo;
  int m_numEnt = 0;
  Arr<GNode const*> m_renderObjects;
  uint32_t m_contextFlags = 0;
};
