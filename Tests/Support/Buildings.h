#pragma once

#include "Buildables/KRBuildable.h"
#include "Factory/KRBuildableSubsystem.h"
#include "WorldFixture.h"

/**
 * Loads a content class by its package, such as "/Game/Buildables/Build_Depot". A name without a leading slash is looked up below /Game/.
 * The class is never collected, so the pointer stays valid when a world is opened or restarted.
 */
UClass* LoadContentClass(const FString& Package);

/** Spawns a building as a hologram would. BeforeFinish may set what must be known before the building begins play. */
AKRBuildable* SpawnBuildable(UWorld* World, UClass* Class, const FTransform& Transform, const TFunction<void(AKRBuildable&)>& BeforeFinish);

/** Spawns a building of a class that derives from T. */
template<class T = AKRBuildable>
T* SpawnBuilding(UWorld* World, UClass* Class = T::StaticClass(), const FTransform& Transform = FTransform::Identity,
	const TFunction<void(std::type_identity_t<T>&)>& BeforeFinish = nullptr)
{
	return CastChecked<T>(SpawnBuildable(World, Class, Transform,
		[&BeforeFinish](AKRBuildable& Building)
		{
			if (BeforeFinish)
			{
				BeforeFinish(*CastChecked<T>(&Building));
			}
		}));
}

/** Spawns a building of a content class, such as "Buildables/Build_Depot". */
template<class T = AKRBuildable>
T* SpawnBuilding(
	UWorld* World, const TCHAR* Package, const FVector& Location = FVector::ZeroVector, const TFunction<void(std::type_identity_t<T>&)>& BeforeFinish = nullptr)
{
	return SpawnBuilding<T>(World, LoadContentClass(Package), FTransform(Location), BeforeFinish);
}

/** Returns the building that stands at a location, or null. This finds a building again on a client or after a restart. */
AKRBuildable* FindBuildableAt(UWorld* World, const FVector& Location);
template<class T = AKRBuildable> T* FindBuildingAt(UWorld* World, const FVector& Location) { return Cast<T>(FindBuildableAt(World, Location)); }

/** Returns the actor's component of this name, or null. */
template<class T> T* FindComponent(AActor* Actor, const TCHAR* Name) { return FindObject<T>(Actor, Name); }

/** Plays on the start map of the sample game, and can save and load it. */
class FBuildingFixture : public FWorldFixture
{
public:
	static constexpr const TCHAR* StartMap = TEXT("/Game/Maps/Start");

	virtual ~FBuildingFixture() override;

	FTestWorld& Open(const FString& Options = FString(), const FTestWorld::FOptions& WorldOptions = FTestWorld::FOptions())
	{
		return OpenWorld(StartMap + Options, WorldOptions);
	}

	/** Saves the world, closes it, and opens a new one from the save. */
	FTestWorld& Restart(FTestWorld& World, const FString& Options = FString());
	/** Writes the save that Restart loads, and waits until it is on disk. */
	static void Save(FTestWorld& World);
};
