// Points, boxes, transforms and frames.
#pragma once

#include "basalt/AffineSpan.h"
#include "basalt/Envelope.h"
#include "basalt/Frame.h"
#include "basalt/Interval.h"
#include "basalt/Outline.h"
#include "basalt/RegionOfChange.h"
#include "basalt/SimplePlane.h"
#include "basalt/Trf.h"
#include "basalt/Trf4.h"
#include "basalt/TrfParam.h"
#include "basalt/TrfUV.h"
#include "basalt/UV.h"
#include "basalt/XYZ.h"
