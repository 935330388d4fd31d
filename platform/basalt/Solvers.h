// Linear systems, root finders, quadrature and fits.
#pragma once

#include "basalt/BracketedRoot.h"
#include "basalt/Fitting.h"
#include "basalt/Interpolation.h"
#include "basalt/Matrix.h"
#include "basalt/NelderMeadSimplexMethod.h"
#include "basalt/NewtonSolver.h"
#include "basalt/Quadrature.h"
#include "basalt/Roots.h"
#include "basalt/VecAccessor.h"
