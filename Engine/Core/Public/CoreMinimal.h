#pragma once

// What every file of the engine and the game may use without including it. Each line here makes a thousand files slower to compile.

#include "CoreTypes.h"
#include "Containers/ContainersFwd.h"
#include "Misc/AssertionMacros.h"
#include "HAL/UnrealMemory.h"

#include "Templates/UnrealTypeTraits.h"
#include "Templates/UnrealTemplate.h"
#include "Templates/TypeHash.h"
#include "Templates/Less.h"
#include "Templates/Tuple.h"
#include "Templates/Function.h"
#include "Templates/UniquePtr.h"
#include "Templates/SharedPointer.h"

#include "Containers/Array.h"
#include "Containers/ArrayView.h"
#include "Containers/EnumAsByte.h"
#include "Containers/Set.h"
#include "Containers/Map.h"
#include "Containers/UnrealString.h"
#include "UObject/NameTypes.h"
#include "UObject/UObjectHierarchyFwd.h"
#include "Internationalization/Text.h"
#include "Delegates/Delegate.h"
#include "Misc/Optional.h"
#include "Logging/LogMacros.h"

#include "Math/UnrealMath.h"
#include "Math/Color.h"
