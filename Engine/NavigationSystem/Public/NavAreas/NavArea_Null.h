#pragma once

#include "NavAreas/NavArea.h"
