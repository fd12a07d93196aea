#include "frameworks/hopkit/PeerlinkError.h"
