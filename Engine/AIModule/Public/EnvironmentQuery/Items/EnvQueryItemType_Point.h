#pragma once

#include "EnvironmentQuery/Items/EnvQueryItemType.h"
