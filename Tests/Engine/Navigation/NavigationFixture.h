#pragma once

#include "AIController.h"
#include "Components/BoxComponent.h"
#include "Components/CapsuleComponent.h"
#include "GameFramework/Character.h"
#include "NavAreas/NavArea.h"
#include "NavMesh/RecastNavMesh.h"
#include "NavigationSystem.h"
#include "WorldFixture.h"

/** A floor high above the map, with invokers that keep its navigation meshes built. */
class FNavigationFixture : public FWorldFixture
{
public:
	/** The middle of the floor's surface. */
	inline static const FVector Site = FVector(0, 0, 20000);

	FTestWorld& Open(const TCHAR* Map = TEXT("/Tests/Maps/Empty"))
	{
		FTestWorld& World = OpenWorld(Map);
		Block(World, FVector(0, 0, -50), FVector(60, 60, 1));
		return World;
	}

	/** Spawns a solid box. Its centre is relative to the site, and its size is given in metres. */
	static AActor* Block(UWorld* World, const FVector& Center, const FVector& Size, const FRotator& Rotation = FRotator::ZeroRotator)
	{
		UClass* const Class = LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C"));
		FActorSpawnParameters Parameters;
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		return World->SpawnActor<AActor>(Class, FTransform(Rotation, Site + Center, Size), Parameters);
	}

	static UNavigationSystemV1& Navigation(UWorld* World) { return *UNavigationSystemV1::GetCurrent(World); }
	static ARecastNavMesh& Mesh(UWorld* World, const TCHAR* Agent = TEXT("Default"))
	{
		return *CastChecked<ARecastNavMesh>(Navigation(World).GetNavDataForAgentName(Agent));
	}

	/** Builds the ground around an actor that is spawned at an offset from the site. */
	AActor* Invoke(UWorld* World, const FVector& Offset = FVector::ZeroVector, float Radius = 3000.f, const FNavAgentSelector& Agents = FNavAgentSelector())
	{
		AActor* const Invoker = Block(World, Offset + FVector(0, 0, 5000), FVector(0.01));
		UNavigationSystemV1::RegisterNavigationInvoker(*Invoker, Radius, Radius + 1000.f, Agents);
		Navigation(World).Build();
		return Invoker;
	}

	/** Waits until all changes of the collision have reached the meshes. */
	void FinishBuilding(UWorld* World)
	{
		Tick();
		EXPECT_TRUE(AdvanceUntil([&] { return !Navigation(World).IsNavigationBuildInProgress(); }));
	}

	static FPathFindingResult FindPath(UWorld* World, const FVector& From, const FVector& To, const TCHAR* Agent = TEXT("Default"), bool bAllowPartial = true)
	{
		FPathFindingQuery Query(nullptr, Mesh(World, Agent), Site + From, Site + To);
		return Navigation(World).FindPathSync(Query.SetAllowPartialPaths(bAllowPartial));
	}

	/** Returns the length of the path between two offsets from the site, in metres; -1 if no path leads all the way. */
	static double PathLength(UWorld* World, const FVector& From, const FVector& To, const TCHAR* Agent = TEXT("Default"))
	{
		const FPathFindingResult Result = FindPath(World, From, To, Agent, false);
		return Result.IsSuccessful() ? Result.Path->GetLength() / 100.0 : -1.0;
	}

	static bool HasGround(UWorld* World, const FVector& Offset, const TCHAR* Agent = TEXT("Default"))
	{
		FNavLocation Ground;
		return Mesh(World, Agent).ProjectPoint(Site + Offset, Ground, FVector(10, 10, 50));
	}

	/** Spawns a character with an AI controller. Its feet are at an offset from the site. */
	template<class ControllerType = AAIController>
	ControllerType* SpawnWalker(UWorld* World, const FVector& Offset, const FRotator& Rotation = FRotator::ZeroRotator)
	{
		FActorSpawnParameters Parameters;
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		ACharacter* const Walker = World->SpawnActor<ACharacter>(Site + Offset + FVector(0, 0, 90), Rotation, Parameters);
		ControllerType* const Controller = World->SpawnActor<ControllerType>();
		Controller->Possess(Walker);
		return Controller;
	}
};
