/*
 * Gives the error its fixed text; Owner::reset throws it before changing anything.
 */
#include "basalt/containers/Owner.h"

DualOwnership::DualOwnership() : std::logic_error("An object can't have two owners.") {}
