#pragma once

#include "SlateFixture.h"
#include "WidgetKinds.h"
