#include "basalt/Threads.h"
