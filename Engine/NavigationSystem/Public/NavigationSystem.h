#pragma once

#include "AI/NavigationSystemBase.h"
#include "NavigationData.h"
#include "NavigationInvokerPriority.h"
#include "Templates/UniquePtr.h"
#include "NavigationSystem.generated.h"

class FNavMeshBuilder;
class UNavModifierComponent;
class UNavigationPath;
class UNavigationQueryFilter;

/**
 * Holds the navigation data of a world, one for each supported agent. Only servers have it.
 *
 * Tiles are built around invokers from the collision of the world, and rebuilt when that changes.
 * Workers build them from copies, and the game thread adds them to the data in the next frame.
 */
UCLASS(config=Engine, defaultconfig)
class NAVIGATIONSYSTEM_API UNavigationSystemV1 : public UNavigationSystemBase
{
	GENERATED_BODY()

public:
	UNavigationSystemV1();
	virtual ~UNavigationSystemV1() override;

	/** The agents, each with navigation data of its own. */
	UPROPERTY(config, EditAnywhere, Category=Agents)
	TArray<FNavDataConfig> SupportedAgents;

	/** The seconds between two updates of the tiles around the invokers. */
	UPROPERTY(config, EditAnywhere, Category="Navigation Enforcing")
	float ActiveTilesUpdateInterval = 1.f;

	/** The most tiles that are built in one frame. */
	UPROPERTY(config, EditAnywhere, Category="Navigation System")
	int32 MaxTilesPerFrame = 16;

	/** Returns the world's navigation system, or null. */
	static UNavigationSystemV1* GetCurrent(const UObject* WorldContextObject);

	const TArray<FNavDataConfig>& GetSupportedAgents() const { return SupportedAgents; }
	/** Returns the agent's number, or INDEX_NONE. */
	int32 GetSupportedAgentIndex(const ANavigationData* NavData) const;
	int32 GetSupportedAgentIndex(const FNavAgentProperties& NavAgent) const;
	/** Returns the navigation data of the agent with this name, or null. */
	ANavigationData* GetNavDataForAgentName(const FName AgentName) const;
	/** Returns the data whose class the agent prefers, else the narrowest one that has room for it, or else the main one. */
	ANavigationData* GetNavDataForProps(const FNavAgentProperties& AgentProperties) const;
	ANavigationData* GetNavDataForProps(
		const FNavAgentProperties& AgentProperties, const FVector& AgentLocation, const FVector& Extent = FVector::ZeroVector) const
	{
		return GetNavDataForProps(AgentProperties);
	}
	/** Returns the data of the first agent. */
	ANavigationData* GetMainNavData() const;

	// --- Invokers ---

	/** Keeps the ground around an actor built. Tiles within the first radius are built, and kept up to the second. Registering again replaces both. */
	static void RegisterNavigationInvoker(AActor& Invoker, float TileGenerationRadius, float TileRemovalRadius,
		const FNavAgentSelector& Agents = FNavAgentSelector(), ENavigationInvokerPriority Priority = ENavigationInvokerPriority::Default);
	virtual void RegisterInvoker(AActor& Invoker, float TileGenerationRadius, float TileRemovalRadius, const FNavAgentSelector& Agents = FNavAgentSelector(),
		ENavigationInvokerPriority Priority = ENavigationInvokerPriority::Default);
	virtual void UnregisterInvoker(AActor& Invoker);

	// --- Queries ---

	/** Projects a point onto the given data, or onto the main one. If the extent is zero, that of the data is used. */
	bool ProjectPointToNavigation(const FVector& Point, FNavLocation& OutLocation, const FVector& Extent = INVALID_NAVEXTENT,
		const ANavigationData* NavData = nullptr, FSharedConstNavQueryFilter QueryFilter = nullptr) const;
	bool ProjectPointToNavigation(const FVector& Point, FNavLocation& OutLocation, const FVector& Extent, const FNavAgentProperties* AgentProperties,
		FSharedConstNavQueryFilter QueryFilter = nullptr) const;
	bool GetRandomReachablePointInRadius(const FVector& Origin, float Radius, FNavLocation& ResultLocation, ANavigationData* NavData = nullptr,
		FSharedConstNavQueryFilter QueryFilter = nullptr) const;
	FPathFindingResult FindPathSync(const FNavAgentProperties& AgentProperties, FPathFindingQuery Query) const;
	FPathFindingResult FindPathSync(FPathFindingQuery Query) const { return FindPathSync(Query.NavAgentProperties, Query); }
	bool TestPathSync(FPathFindingQuery Query) const;

	UFUNCTION(BlueprintPure, Category="AI|Navigation", meta=(WorldContext="WorldContextObject"))
	static bool K2_GetRandomReachablePointInRadius(UObject* WorldContextObject, const FVector& Origin, FVector& RandomLocation, float Radius,
		ANavigationData* NavData = nullptr, TSubclassOf<UNavigationQueryFilter> FilterClass = nullptr);
	/** Finds a path at once. Returns null without navigation data; a goal that cannot be reached gives a partial or an invalid path. */
	UFUNCTION(BlueprintCallable, Category="AI|Navigation", meta=(WorldContext="WorldContextObject"))
	static UNavigationPath* FindPathToLocationSynchronously(UObject* WorldContextObject, const FVector& PathStart, const FVector& PathEnd,
		AActor* PathfindingContext = nullptr, TSubclassOf<UNavigationQueryFilter> FilterClass = nullptr);

	// --- Building ---

	/** Builds all tiles that the invokers need, before it returns. */
	virtual void Build();
	/** Returns whether tiles are being built or wait for it. */
	bool IsNavigationBuildInProgress() const;
	/** Rebuilds the tiles that overlap the box. */
	void AddDirtyArea(const FBox& NewArea);

	/** Called at the end of each frame of the world. */
	virtual void Tick(float DeltaSeconds);

private:
	friend class UNavModifierComponent;
	friend class UNavigationSystemHost;

	/** Spawns the navigation data of the supported agents. */
	void CreateNavigationData();

	/** One for each supported agent, in their order. Null where the class cannot be loaded. */
	UPROPERTY(Transient)
	TArray<TObjectPtr<ANavigationData>> NavDataSet;

	TUniquePtr<FNavMeshBuilder> Builder;
};
