// Everything of the base layer, for precompiled headers. Sources include what they use.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Debug.h"
#include "basalt/Geometry.h"
#include "basalt/Host.h"
#include "basalt/Objects.h"
#include "basalt/Planar.h"
#include "basalt/Solvers.h"
#include "basalt/Text.h"
#include "basalt/Threads.h"
#include "basalt/Utilities.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "basalt/objects/VerifyFieldProperties.h"
