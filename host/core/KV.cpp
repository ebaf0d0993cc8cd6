#include "host/core/KV.h"
