#pragma once

#include "Buildables/KRBuildablePipelineSupport.h"
#include "Pipes.h"
#include "RemoteBuilders.h"

inline constexpr const TCHAR* ClayPipeRecipe = TEXT("Pipes/Recipe_PipeClay");
inline constexpr const TCHAR* TinPipeRecipe = TEXT("Pipes/Recipe_PipeTin");
inline constexpr const TCHAR* PumpRecipe = TEXT("Pipes/Recipe_Pump");
inline constexpr const TCHAR* ValveRecipe = TEXT("Pipes/Recipe_Valve");
inline constexpr const TCHAR* JunctionRecipe = TEXT("Pipes/Recipe_Junction");

/** Returns the pipe connection of a building that is named "Connection" and this number. */
inline UKRPipeConnectionComponent* PipePort(AActor* Building, int32 Number)
{
	return FindComponent<UKRPipeConnectionComponent>(Building, *FString::Printf(TEXT("Connection%d"), Number));
}

/** Returns the building that a connection is linked to, or null. */
inline AActor* NeighbourAt(const UKRPipeConnectionComponentBase* Connection)
{
	return Connection->IsConnected() ? Connection->GetConnection()->GetOwner() : nullptr;
}

/** A server on which pipes and tubes are unlocked, and a client who builds them. */
class FPipeBuilders : public FRemoteBuilders
{
public:
	FPipeBuilders()
	{
		for (const TCHAR* Name :
			{ TEXT("PipeClay"), TEXT("PipeTin"), TEXT("PipeProp"), TEXT("PipeRack"), TEXT("PipeBracket"), TEXT("Cistern"), TEXT("Junction"), TEXT("Pump"),
				TEXT("Valve"), TEXT("Tube"), TEXT("TubeProp"), TEXT("TubeMouth"), TEXT("TubeHole"), TEXT("TubeBooster"), TEXT("TubeFork") })
		{
			Unlock({ *(FString(TEXT("Pipes/Recipe_")) + Name) });
		}
		Ada = AddBuilder(TEXT("?Name=Ada"));
		Host = { Ada.OnServer, Ada.OnServer };
	}

	/** Has the server read Ada's placement, which must be valid, and build it. */
	template<class T = AKRBuildable> T* Build(AActor* UpgradeTarget = nullptr)
	{
		T* const Built = Ada.Build<T>(UpgradeTarget);
		Replicate();
		return Built;
	}

	UClass* const Water = LoadContentClass(TEXT("Items/Desc_Water"));

	/** Places with the server's own gun, for tests that need no message. */
	FRemoteBuilder Host;
};
