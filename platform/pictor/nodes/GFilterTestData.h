// What filters are told about a view.
#pragma once

#include <cstdint>
#include <optional>

#include "basalt/geometry/XYZ.h"
#include "pictor/nodes/NodeTypes.h"

class StyleSettings;

enum ViewType : int32_t { ViewTypeHostEditsOff = 1, ViewTypePlain = 2, ViewTypeSpatial = 4 };

class GFilterTestData {
 public:
  GFilterTestData() = default;  // a spatial view along x
  // A null vector is absent.
  GFilterTestData(ViewType type, int detailLevel, double const* viewDir, double const* cutOrigin, void const* overrides,
                  StyleSettings const* styles);

  double const* getViewDir() const { return m_viewDir ? &m_viewDir->x : nullptr; }  // null: absent
  double const* getCutPlaneOrigin() const { return m_cutOrigin ? &m_cutOrigin->x : nullptr; }
  void setViewDir(double const* dir, double const* cutOrigin);  // null: stays as it is
  bool getReflected() const { return m_reflected; }
  void setReflected(bool on) { m_reflected = on; }
  int getDetailLevel() const { return m_detailLevel; }
  void resetDetailLevel(GRep const*) { m_detailLevel = m_firstDetailLevel; }
  ViewType getViewType() const { return m_type; }

 private:
  ViewType m_type = ViewTypeSpatial;
  int m_firstDetailLevel = 2, m_detailLevel = 2;
  std::optional<XYZ> m_viewDir = XYZ(1, 0, 0), m_cutOrigin;
  bool m_reflected = false;
};
