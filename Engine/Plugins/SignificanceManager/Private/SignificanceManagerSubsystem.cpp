/*
 * Loads the configured manager class when a world's subsystems start, and creates the manager with
 * that world as its outer, where USignificanceManager::GetWorld looks for it.
 */
#include "SignificanceManagerSubsystem.h"

#include "Engine/World.h"
#include "SignificanceManager.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME(SignificanceManagerSubsystem)

void USignificanceManagerSubsystem::Initialize(FSubsystemCollectionBase& Collection)
{
	Super::Initialize(Collection);

	if (UClass* ManagerClass = GetDefault<USignificanceManager>()->SignificanceManagerClassName.TryLoadClass<USignificanceManager>())
	{
		Manager = NewObject<USignificanceManager>(GetWorld(), ManagerClass, NAME_None, RF_Transient);
	}
}
