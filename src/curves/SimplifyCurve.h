// Replacing splines and ellipses by the arcs or lines that they are.
#pragma once

#include "basalt/Containers.h"

class AffineSpan;
class GArc;
class GCurve;
class GLine;

Owner<GCurve> simplifyCurve(GCurve const& curve);  // null: no simpler form
Owner<GCurve> simplifyEllipse(GCurve const& ellipse);
Owner<GCurve> simplifySplineCurve(GCurve const& spline);
Owner<GArc> simplifyEllipseToArc(GCurve const& ellipse);
Owner<GLine> simplifySplineCurveToLine(GCurve const& spline, AffineSpan const* span = nullptr);
Owner<GArc> simplifySplineCurveToArc(GCurve const& spline, AffineSpan const* span = nullptr);
