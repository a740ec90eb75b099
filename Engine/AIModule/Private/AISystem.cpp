/*
 * Gives a world its AI system on demand and passes ticks on to perception and environment queries.
 * GetCurrent finds the host, and GetSystem creates the system as a child of the world; its two
 * managers are created along with it, in PostInitProperties. Until someone asks, the host has
 * nothing to tick.
 */
#include "AISystem.h"

#include "AISystemHost.h"
#include "Engine/World.h"
#include "EnvironmentQuery/EnvQueryManager.h"
#include "Misc/ConfigCacheIni.h"
#include "Perception/AIPerceptionSystem.h"
#include "UObject/SoftObjectPath.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AISystem)
#include UE_INLINE_GENERATED_CPP_BY_NAME(AISystemHost)

UAISystem* UAISystemHost::GetSystem()
{
	UWorld* const World = GetWorld();
	// A refused call stores nothing, so a later one can still succeed once the game mode exists.
	if (!System && IsInitialized() && !World->bIsTearingDown && World->GetAuthGameMode())
	{
		FString ClassName;
		GConfig->GetString(TEXT("/Script/Engine.Engine"), TEXT("AISystemClassName"), ClassName, GEngineIni);
		UClass* const Class = ClassName.IsEmpty() ? nullptr : FSoftClassPath(ClassName).TryLoadClass<UAISystem>();
		// A class name that is empty or fails to load falls back to the base class.
		System = NewObject<UAISystem>(World, Class ? Class : UAISystem::StaticClass());
	}
	return System;
}

void UAISystemHost::Deinitialize()
{
	System = nullptr;
	Super::Deinitialize();
}

void UAISystemHost::Tick(float DeltaTime)
{
	if (System)
	{
		System->Tick(DeltaTime);
	}
}

UAISystem* UAISystem::GetCurrent(const UWorld& World)
{
	UAISystemHost* const Host = World.GetSubsystem<UAISystemHost>();
	return Host ? Host->GetSystem() : nullptr;
}

UWorld* UAISystem::GetWorld() const { return Cast<UWorld>(GetOuter()); }

void UAISystem::PostInitProperties()
{
	Super::PostInitProperties();
	// The class default object belongs to no world and gets no managers.
	if (!HasAnyFlags(RF_ClassDefaultObject))
	{
		PerceptionSystem = NewObject<UAIPerceptionSystem>(this);
		EnvironmentQueryManager = NewObject<UEnvQueryManager>(this);
	}
}

void UAISystem::Tick(float DeltaSeconds)
{
	PerceptionSystem->Tick(DeltaSeconds);
	EnvironmentQueryManager->Tick(DeltaSeconds);
}
