/*
 * Stores a preferred navigation data class as a soft path, and loads a configured class from its
 * path on request.
 */
#include "AI/Navigation/NavigationTypes.h"

#include "GameFramework/Actor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(NavigationTypes)

const FNavAgentProperties FNavAgentProperties::DefaultProperties;

void FNavAgentProperties::SetPreferredNavData(TSubclassOf<AActor> NavDataClass) { PreferredNavData = FSoftClassPath(NavDataClass.Get()); }

UClass* FNavDataConfig::GetNavDataClass() const { return NavDataClass.TryLoadClass<AActor>(); }
