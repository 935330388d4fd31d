// What the validation of geometries, faces, loops and edges checks and how it reports.
#pragma once

#include "basalt/Objects.h"

// How the first problem is reported.
enum GeomValidateWarnType : int {
  GVW_SILENT = 0,  // the caller reads the record
  GVW_WARNING = 1,
  GVW_INFORMATION = 2,
};

// The kind of shell that a geometry must be.
enum GeomValidationType : int {
  GVT_OPEN_SHELL = 0,
  GVT_SOLID = 1,  // closed, faces outward
  GVT_VOID = 2,   // closed, faces inward
};

// What every caller may set.
class GeomValidationOptions : public AObject {
  A_RUNTIME(GeomValidationOptions, AObject)

  GeomValidationOptions() = default;
  GeomValidationOptions& operator=(GeomValidationOptions const&) = default;

  // Sets all checks for the present validation type. The type and the way of reporting stay.
  virtual void setToValidateStrictly();

  static bool closedGeomValidationType(GeomValidationType type) { return type == GVT_SOLID || type == GVT_VOID; }

  GeomValidateWarnType getGeomValidateWarnType() const { return m_warnType; }
  GeomValidationOptions& setGeomValidateWarnType(GeomValidateWarnType type);
  GeomValidationType getGeomValidationType() const { return m_validationType; }
  // A type that isn't closed also switches the check of the orientation off.
  GeomValidationOptions& setGeomValidationType(GeomValidationType type);
  // Loops may touch, as at a corner.
  bool allowBorderlineIntersections() const { return m_allowBorderlineIntersections; }
  GeomValidationOptions& setAllowBorderlineIntersections(bool allow);
  bool checkForShortEdges() const { return m_checkForShortEdges; }
  GeomValidationOptions& setCheckForShortEdges(bool check);
  // Counts for closed types only.
  bool checkSolidOrVoidOrientation() const { return m_checkSolidOrVoidOrientation; }
  GeomValidationOptions& setCheckSolidOrVoidOrientation(bool check);

 protected:
  GeomValidationOptions(GeomValidationOptions const&) = default;

 private:
  GeomValidateWarnType m_warnType = GVW_WARNING;
  GeomValidationType m_validationType = GVT_OPEN_SHELL;
  bool m_allowBorderlineIntersections = false;
  bool m_checkForShortEdges = false;
  bool m_checkSolidOrVoidOrientation = false;
};

// What builders check on top. Silent from the start.
class AdvancedGeomValidationOptions : public GeomValidationOptions {
  A_RUNTIME(AdvancedGeomValidationOptions, GeomValidationOptions)

  AdvancedGeomValidationOptions& operator=(AdvancedGeomValidationOptions const&) = default;

  void setToValidateStrictly() override;

  // The faces coincide at every edge point, and the edge has points enough.
  bool checkEdgeTessellation() const { return m_checkEdgeTessellation; }
  AdvancedGeomValidationOptions& setCheckEdgeTessellation(bool check);
  bool checkForOverlappingFaces() const { return m_checkForOverlappingFaces; }
  AdvancedGeomValidationOptions& setCheckForOverlappingFaces(bool check);
  bool checkEdgeLoopAndFaceEnvelopes() const { return m_checkEdgeLoopAndFaceEnvelopes; }
  AdvancedGeomValidationOptions& setCheckEdgeLoopAndFaceEnvelopes(bool check);
  bool allowDegenerateEdges() const { return m_allowDegenerateEdges; }
  AdvancedGeomValidationOptions& setAllowDegenerateEdges(bool allow);

  // Copies the basic options and switches the advanced checks off.
  void setFromGeomValidationOptions(GeomValidationOptions const& options);

 protected:
  AdvancedGeomValidationOptions();
  AdvancedGeomValidationOptions(AdvancedGeomValidationOptions const&) = default;

 private:
  bool m_checkEdgeTessellation = false;
  bool m_checkForOverlappingFaces = false;
  bool m_checkEdgeLoopAndFaceEnvelopes = false;
  bool m_allowDegenerateEdges = false;
};

// All checks from the start. The form that the validators read: they convert the caller's options into it.
class DebugGeomValidationOptions : public AdvancedGeomValidationOptions {
  A_RUNTIME(DebugGeomValidationOptions, AdvancedGeomValidationOptions)

  DebugGeomValidationOptions();
  DebugGeomValidationOptions& operator=(DebugGeomValidationOptions const&) = default;

  // The advanced checks are taken over from advanced options, and off for others.
  void setFromGeomValidationOptions(GeomValidationOptions const& options);
  void setFromAdvancedGeomValidationOptions(AdvancedGeomValidationOptions const& options);

 protected:
  DebugGeomValidationOptions(DebugGeomValidationOptions const&) = default;
};
