#include "basalt/Codes.h"
