// Points, boxes, transforms and frames.
#pragma once

#include "basalt/geometry/AffineSpan.h"
#include "basalt/geometry/Envelope.h"
#include "basalt/geometry/Frame.h"
#include "basalt/geometry/Interval.h"
#include "basalt/geometry/Outline.h"
#include "basalt/geometry/RegionOfChange.h"
#include "basalt/geometry/SimplePlane.h"
#include "basalt/geometry/Trf.h"
#include "basalt/geometry/Trf4.h"
#include "basalt/geometry/TrfParam.h"
#include "basalt/geometry/TrfUV.h"
#include "basalt/geometry/UV.h"
#include "basalt/geometry/XYZ.h"
