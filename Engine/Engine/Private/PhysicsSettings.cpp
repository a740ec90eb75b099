/*
 * Gives access to the physics settings through the class's default object, which callers share and
 * may change.
 */
#include "PhysicsEngine/PhysicsSettings.h"

#include "UObject/Class.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(PhysicalMaterial)
#include UE_INLINE_GENERATED_CPP_BY_NAME(PhysicsSettings)

UPhysicsSettings* UPhysicsSettings::Get() { return GetMutableDefault<UPhysicsSettings>(); }
