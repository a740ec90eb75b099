#pragma once

#include "KRSubsystem.h"
#include "Save/KRSaveInterface.h"
#include "Templates/SubclassOf.h"
#include "KRPipeSubsystem.generated.h"

class AKRBuildable;
class AKRPipeNetwork;
class FDebugDisplayInfo;
class IKRFluidIntegrantInterface;
class UCanvas;
class UKRItemDescriptor;

/** The history of one value of a probed integrant. */
struct FFluidProbePlot
{
	struct FReferenceLine
	{
		FLinearColor Color;
		float Value = 0.f;
	};

	static constexpr int32 MaxNumSamples = 600;

	/** Adds the newest sample, and sets the values at the lower and the upper edge of the plot. */
	void AddSample( float value, float min, float max );

	/** The newest sample comes first. */
	TArray<float> Samples;
	FVector2D Range = FVector2D::ZeroVector;
	TArray<FReferenceLine> ReferenceLines;
};

/** An integrant whose values the debug display plots. */
struct FProbedFluidIntegrant
{
	TWeakObjectPtr<UObject> Integrant;
	FFluidProbePlot Flow;
	FFluidProbePlot FlowLimit;
	FFluidProbePlot Content;
	FFluidProbePlot Pressure;
	FFluidProbePlot DeltaPressure;
	FFluidProbePlot PressureGroup;
};

/**
 * Keeps the pipe networks of a world and lets their fluids flow.
 *
 * Integrants register on the server when they begin play. Once a frame the subsystem rebuilds the networks whose members have changed, and then steps
 * all networks that have a fluid, in parallel. Network ids are never negative; -1 means no network.
 */
UCLASS()
class TESSELLARIS_API AKRPipeSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRPipeSubsystem();

	static AKRPipeSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRPipeSubsystem* GetPipeSubsystem( const UObject* worldContext );
	/** Returns the subsystem in whose networks a building takes part: null on a client and inside a blueprint designer. */
	static AKRPipeSubsystem* GetForSimulating( const AKRBuildable& buildable );
	/** Takes a building that is an integrant out of its network if it is being destroyed. Unloading and quitting leave the networks alone. */
	static void OnBuildableEndPlay( AKRBuildable& buildable, EEndPlayReason::Type endPlayReason );

	void Tick( float dt ) override;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// Networks

	/** Returns the registered network, or null. Machines may call it in the factory tick. */
	UFUNCTION( BlueprintPure, Category = "Pipes" )
	AKRPipeNetwork* FindPipeNetwork( int32 networkID ) const { return mNetworks.FindRef( networkID ); }
	const TMap<int32, TObjectPtr<AKRPipeNetwork>>& GetPipeNetworks() const { return mNetworks; }

	/** Returns an id that no registered network has. */
	int32 GenerateUniqueID();

	/** Registers a network that has an id. If the id is taken, the network gets a new one on the server, and replaces the other one on a client. */
	void RegisterPipeNetwork( AKRPipeNetwork* network );
	void UnregisterPipeNetwork( AKRPipeNetwork* network );

	/** Spawns an empty network and returns its id. */
	int32 CreatePipeNetwork();
	/** Destroys a network that has no members. */
	void RemovePipeNetwork( int32 networkID );
	/** Moves all members of the second network into the first. */
	void MergePipeNetworks( int32 first, int32 second );

	/** Calls TrySetFluidDescriptor on the network, if it exists. */
	UFUNCTION( BlueprintCallable, Category = "Pipes" )
	void TrySetNetworkFluidDescriptor( int32 networkID, TSubclassOf<UKRItemDescriptor> fluidDescriptor );

	// Integrants. Server only.

	/** Adds the integrant to the networks of its partners, which are merged, or to a new network. */
	void RegisterFluidIntegrant( IKRFluidIntegrantInterface* fluidIntegrant );
	void UnregisterFluidIntegrant( IKRFluidIntegrantInterface* fluidIntegrant );

	/** For an integrant that begins play with a network id. If no network lists it on the next tick, when all loaded ones have registered, it gets a new one. */
	void VerifyFluidIntegrantOnNextTick( IKRFluidIntegrantInterface* fluidIntegrant );

	/** Adds the integrant to the network. If it is in another one already, the given network is merged into that. */
	void AddFluidIntegrantToNetwork( IKRFluidIntegrantInterface* fluidIntegrant, int32 networkID );
	void RemoveFluidIntegrantFromNetwork( IKRFluidIntegrantInterface* fluidIntegrant );

	// Flushing. These do nothing on a client.

	/** Empties one integrant. */
	UFUNCTION( BlueprintCallable, Category = "Pipes" )
	void FlushIntegrant( AActor* integrantActor );
	/** Empties a network and clears its fluid type. */
	void FlushPipeNetwork( int32 networkID );
	UFUNCTION( BlueprintCallable, Category = "Pipes" )
	void FlushPipeNetworkFromIntegrant( AActor* integrantActor );

	// The debug display

	/** Draws the categories "PipeNetworks" and "PipeProbing", and the last of the visualizations that is switched on. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	/** Limits the visualization to the listed networks. With an empty list all are shown. */
	void Debug_AddToDisplayDebugList( int32 networkID );
	void Debug_ClearDisplayDebugList() { mDisplayDebugNetworkList.Empty(); }

	void Debug_AddProbedFluidIntegrant( IKRFluidIntegrantInterface* integrant );
	void Debug_RemoveProbedFluidIntegrant( IKRFluidIntegrantInterface* integrant );
	void Debug_ClearProbedFluidIntegrants() { mProbedIntegrants.Empty(); }
	/** Takes one sample of every probed integrant. The tick calls it. */
	void Debug_ProbeIntegrant();

private:
	/** Rebuilds networks until none asks for it. */
	void RebuildMarkedPipeNetworks();
	/** Derives the members from the connections. Parts that are cut off move to new networks, and a network without members is removed. */
	void RebuildPipeNetwork( int32 networkID );
	/** Makes the integrants the members of the network, and takes them out of the other networks that they were in, except for the one being rebuilt. */
	void AssignToPipeNetwork( AKRPipeNetwork& network, TArray<IKRFluidIntegrantInterface*> integrants, const AKRPipeNetwork& rebuiltNetwork );
	/** Gives a network to each integrant of mIntegrantsToVerify that has none. */
	void VerifyFluidIntegrants();

	void SimulatePipeNetworks( float dt );

	/** The next id to try. */
	int32 mIDCounter = 0;

	UPROPERTY()
	TMap<int32, TObjectPtr<AKRPipeNetwork>> mNetworks;

	UPROPERTY()
	TArray<TObjectPtr<AKRPipeNetwork>> mDisplayDebugNetworkList;

	TArray<FProbedFluidIntegrant> mProbedIntegrants;

	TArray<TWeakObjectPtr<UObject>> mIntegrantsToVerify;

	/** The networks of the current step. It is a member so that a step allocates nothing. */
	TArray<AKRPipeNetwork*> mSimulatedNetworks;
};
