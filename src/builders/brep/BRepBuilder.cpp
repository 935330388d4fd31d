#include "builders/brep/BRepBuilder.h"

#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "builders/brep/BRepBuilderSurfaceGeometry.h"
#include "builders/brep/CoEdgesAtSingularities.h"
#include "builders/brep/SplineTolInfoForBRepBuilder.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

A_CLASS_NO_FACTORY(BRepBuilder)

BRepBuilder::~BRepBuilder() = default;
