// A view of the model: where its points land on the page, and from where they are seen.
#pragma once

#include "pictor/draw/BoundedSpace.h"
#include "pictor/draw/DrawTypes.h"
#include "pictor/draw/ViewLayout.h"

class ClipInterface;

// What of the page a view may show: rectangles as xmin, ymin, xmax, ymax.
struct GViewDisplayData {
  Arr<double[4]> regions;
  double whole[4] = {0, 0, 0, 0};
  bool hasWhole = false;
};

// Page units are device dots: x to the right, y up, z towards the viewer. "Local" is the model. The view directions point
// towards the viewer.
//
// View coordinates are those of the eye system: right, up, towards the viewer, in model units. In a perspective view the
// eye is their origin, and what is seen has z < 0.
class GView {
 public:
  GView();  // parallel, from above, one dot for a model unit

  // s: dots for a model unit. pageOrigin is where origin lands. Right and up are unit vectors at right angles.
  static GView makeParallel(double const right[3], double const up[3], double const origin[3], double s,
                            double const pageOrigin[2]);
  // f: dots for a model unit at distance 1 from the eye. Page depths run from -farDist to -nearDist.
  static GView makePerspective(double const eye[3], double const right[3], double const up[3], double f,
                               double nearDist, double farDist, double const pageCentre[2]);

  ViewType getViewType() const { return m_type; }
  void setViewType(ViewType type) { m_type = type; }
  ProjectionMethodType getProjectionMethod() const { return m_method; }
  double getScale() const { return m_scale; }  // the S of a scale 1:S
  void setScale(double scale) { m_scale = scale; }
  double getZoom() const { return m_zoom; }
  void setZoom(double zoom) { m_zoom = zoom; }
  double getLengthScale() const { return m_lengthScale; }  // dots for a model unit; in perspective, at middle distance
  double getFocalScale() const { return m_focalScale; }    // the same; in perspective, at distance 1 from the eye
  double getSecondScale() const { return 1; }
  double getLayoutScalar() const { return 1; }

  Trf4 const& getLocalToPage() const { return m_localToPage; }
  Trf4 const& getPageToLocal() const { return m_pageToLocal; }
  // The inverse follows, and the whole view with both. Scales and directions stay.
  void setLocalToPage(Trf4 const& trf);
  // A broken view is first drawn whole, then its pieces are moved.
  Trf4 const& getLocalToWhole() const { return m_localToWhole; }
  Trf4 const& getWholeToLocal() const { return m_wholeToLocal; }
  Trf const& getPieceTrf() const { return m_pieceTrf; }  // from the whole view to the page
  ViewLayout const& getViewLayout() const { return m_layout; }
  int getPieceIndex() const { return m_pieceIndex; }  // -1: all parts
  // Makes this the view of one piece. The matrix to the page becomes that to the whole view, then the part's shift.
  void setLayout(ViewLayout const& layout, int pieceIndex);

  bool isDepthNegated() const { return false; }
  bool isMirrored() const { return m_isMirrored; }
  void setMirrored(bool mirrored) { m_isMirrored = mirrored; }

  void getRightDir(double out[3]) const;  // of the page, in page space; and so is up
  void getUpDir(double out[3]) const;
  void getViewDir(double out[3]) const { std::copy_n(&m_viewDir.x, 3, out); }
  void getEyePoint(double out[3]) const { std::copy_n(&m_eyePoint.x, 3, out); }  // parallel: the view's origin
  Trf const& getModelToView() const { return m_modelToView; }
  Trf const& getViewToModel() const { return m_viewToModel; }
  // The product of these three takes a page point back to view coordinates.
  Trf const& getPageToProjTrf() const;
  double getScaleFactor() const { return 1; }
  Trf4 const& getProjToEyeTrf4() const { return m_pageToView; }

  BoundedSpace const& getBoundedSpace() const { return m_boundedSpace; }
  void setBoundedSpace(BoundedSpace const& space) { m_boundedSpace = space; }
  ClipInterface* getClipper() const { return m_clipper; }           // null: nothing is clipped
  void setClipper(ClipInterface* clipper) { m_clipper = clipper; }  // not owned
  ViewportRotation::Enum getViewportRotation() const { return m_rotation; }
  void setViewportRotation(ViewportRotation::Enum rotation) { m_rotation = rotation; }
  GViewDisplayData const* getDisplayData() const { return m_displayData; }     // null: everything shows
  void setDisplayData(GViewDisplayData const* data) { m_displayData = data; }  // not owned

  // The model length of two dots at a point; null: halfway between the near and the far plane.
  double getLocalPickEpsPerspective(double const* pnt) const;
  // The box of the eight corners, in the whole view.
  void transformOutlineFromGlobalToProjFast(Outline const& in, Outline& out) const;
  Trf const& getModelTrf() const;  // the identity

 private:
  void setEyeSystem(double const right[3], double const up[3], double const origin[3]);
  void setProjection(Trf4 const& viewToPage, Trf4 const& pageToView);

  ViewType m_type = ViewTypePlain;
  ProjectionMethodType m_method = ProjectionParallel;
  double m_scale = 100, m_zoom = 1, m_lengthScale = 1;
  double m_focalScale = 1, m_midDist = 0;  // perspective: dots at unit distance; between the near and the far plane
  Trf4 m_localToPage, m_pageToLocal, m_localToWhole, m_wholeToLocal, m_pageToView;
  Trf m_pieceTrf, m_modelToView, m_viewToModel;
  ViewLayout m_layout;
  int m_pieceIndex = -1;
  bool m_isMirrored = false;
  XYZ m_viewDir = {0, 0, 1}, m_eyePoint;
  BoundedSpace m_boundedSpace;
  ClipInterface* m_clipper = nullptr;
  ViewportRotation::Enum m_rotation = ViewportRotation::None;
  GViewDisplayData const* m_displayData = nullptr;
};
