#pragma once

#include "Physics/PhysicsScene.h"
