#pragma once

#include "GameFramework/Info.h"
#include "HAL/CriticalSection.h"
#include "Pipes/KRFluidIntegrantInterface.h"
#include "Resources/KRItemDescriptor.h"
#include "Save/KRSaveInterface.h"
#include "UObject/ScriptInterface.h"
#include "KRPipeNetwork.generated.h"

class FDebugDisplayInfo;
class UCanvas;

/** What the debug display draws at every junction. */
enum class EDebugPipeVisualization : uint8
{
	None,
	Text,
	Pressure,
	PressureGroups,
	DeltaPressure,
	Flow,
	MoveToOverfillRatio,
};

/** The place where two fluid boxes meet, or an open end of one. Flows and amounts are positive from the previous box to the current one. */
struct TESSELLARIS_API PipeJunction
{
	/** The box of the partner; null at an open end. */
	FFluidBox* PreviousFluidBox = nullptr;
	/** The box of the member whose connection made the junction; never null. */
	FFluidBox* CurrentFluidBox = nullptr;

	/** The height of the connection above the lowest point of each box, in metres. */
	float PreviousOffsetZ = 0.f;
	float CurrentOffsetZ = 0.f;
	/** The sign with which the flow counts into FlowThrough of each box. */
	float PreviousFlowDirection = 0.f;
	float CurrentFlowDirection = 0.f;

	/** Whether the junction lies at the inlet of a pump or valve. Pressure groups end there. */
	bool bAtPumpConsumer = false;
	/** Whether that side is the inlet of a pump that lifts, which draws fluid whatever its own pressure is. */
	bool bPreviousIsLiftInlet = false;
	bool bCurrentIsLiftInlet = false;
	/** Whether that side is the inlet of a valve, out of which no fluid is pressed back. */
	bool bPreviousIsValveInlet = false;
	bool bCurrentIsValveInlet = false;
	/** Whether a box has so many connections that their quarters can add up to more than it holds. */
	bool bCapsSummedOutflow = false;

	/** The flow of the last step, in cubic metres per second. The next step starts from it. */
	float Flow = 0.f;
	/** The volume that moves in this step, in cubic metres. */
	float FlowAmount = 0.f;

	// The debug texts are made from the connections when they are needed, which keeps the list small and its rebuild fast.
	const UKRPipeConnectionComponent* PreviousConnection = nullptr;
	const UKRPipeConnectionComponent* CurrentConnection = nullptr;

	FVector DebugLocation() const;
	FString DebugName() const;
	FString DebugDescription() const;
};

/** Full boxes that touch each other and so share their pressure, for one step. Groups that meet are joined into a tree, whose top holds the heads. */
struct PressureGroup
{
	static constexpr float NoHead = -1e6f;

	/** The group that this one was joined to, or -1. */
	int32 ParentIndex = INDEX_NONE;
	/** The highest head in the group, including what pumps and machines add. */
	float MaxPressureHead = NoHead;
	/** The highest level of liquid in the group. */
	float MaxLiquidHead = NoHead;

	/** Returns whether either head is higher than before. A head that is not a number changes nothing, or the network might pass heads on without end. */
	bool RaiseHeads( float pressureHead, float liquidHead )
	{
		const bool IsPressureHigher = pressureHead > MaxPressureHead;
		const bool IsLiquidHigher = liquidHead > MaxLiquidHead;
		MaxPressureHead = IsPressureHigher ? pressureHead : MaxPressureHead;
		MaxLiquidHead = IsLiquidHigher ? liquidHead : MaxLiquidHead;
		return IsPressureHigher || IsLiquidHigher;
	}
};

/**
 * A connected set of fluid integrants that share one fluid type and are simulated together. AKRPipeSubsystem creates, merges, splits and removes networks.
 *
 * Clients receive only the id and the fluid type. All functions belong to the game thread, except UpdateSimulation and TrySetFluidDescriptor.
 */
UCLASS()
class TESSELLARIS_API AKRPipeNetwork : public AInfo, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRPipeNetwork();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override { mFluidIntegrantScriptInterfaces.Empty(); }
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	UFUNCTION( BlueprintPure, Category = "PipeNetwork" )
	int32 GetPipeNetworkID() const { return mPipeNetworkID; }
	/** Sets the id, also on the connections of all members. */
	void SetPipeNetworkID( int32 networkID );

	// Members. They change only on the server.

	const TArray<IKRFluidIntegrantInterface*>& GetFluidIntegrants() const { return mFluidIntegrants; }
	int32 NumFluidIntegrants() const { return mFluidIntegrants.Num(); }
	/** Returns the first member that is an open end of the network, or else the first member; null if there is none. */
	IKRFluidIntegrantInterface* GetFirstFluidIntegrant() const;

	/** Adds a member. Its connections receive the fluid type before the next step. */
	void AddFluidIntegrant( IKRFluidIntegrantInterface* integrant );
	/** Removes a member, and clears the id and the fluid type of its connections. */
	void RemoveFluidIntegrant( IKRFluidIntegrantInterface* integrant );
	/** Forgets all members. Their connections keep their ids. */
	void RemoveAllFluidIntegrants();
	/** Makes the integrants the only members, in this order, in one pass. The caller takes care of former members and former networks. */
	void ReplaceFluidIntegrants( TArray<IKRFluidIntegrantInterface*> integrants );
	/** Forgets the members that have been destroyed or are in the given set, in one pass. */
	void ForgetFluidIntegrants( const TSet<IKRFluidIntegrantInterface*>& departed );
	/** Takes all members of the other network, and its fluid type if this one has none. */
	void MergeNetworks( AKRPipeNetwork* network );

	/** Makes the subsystem walk the connections again on its next tick. Call it after linking a machine port to a pipe that already stands. */
	void MarkForFullRebuild() { mNeedFullRebuild = true; }
	bool NeedFullRebuild() const { return mNeedFullRebuild; }
	void OnFullRebuildCompleted();

	// The fluid

	UFUNCTION( BlueprintPure, Category = "PipeNetwork" )
	TSubclassOf<UKRItemDescriptor> GetFluidDescriptor() const { return mFluidDescriptor; }

	/**
	 * Requests a fluid type, which becomes current before the next step. A network that has a type refuses; only a flush clears it.
	 * Of two requests on the game thread the later wins. Among machines in the factory tick, the type whose path sorts first wins, whichever worker came first.
	 */
	void TrySetFluidDescriptor( TSubclassOf<UKRItemDescriptor> descriptor );
	/** Requests the current or else the pending type of the other network, if it has one. */
	void TryPropagateFluidDescriptorFrom( const AKRPipeNetwork* network );

	/** Empties the box of one integrant. */
	void FlushIntegrant( IKRFluidIntegrantInterface* integrant );
	/** Empties all members and clears the fluid type. Does nothing on a client. */
	void FlushNetwork();

	// The simulation

	bool ShouldRunSimulation() const { return mPendingFluidDescriptor || mFluidDescriptor; }
	/** Rebuilds the update list and applies the fluid type where that is due. It calls into the members, so it must precede the parallel steps. */
	void PrepareSimulation();
	/** Moves the fluid for dt seconds, unless dt is not positive. It touches only this network's boxes, so networks can be stepped in parallel. */
	void UpdateSimulation( float dt );

	const TArray<PipeJunction>& GetUpdateList() const { return mUpdateList; }

	// The constants of the simulation, for tuning. They are not saved. The setters ignore a number that is not finite, and a viscosity that is not above 0.
	float GetGravity() const { return mGravity; }
	void SetGravity( float gravity );
	float GetFluidFriction() const { return mFlowDamping; }
	void SetFluidFriction( float fluidFriction );
	float GetFluidDensity() const { return mFlowFactor; }
	void SetFluidDensity( float fluidDensity );
	float GetFluidViscosity() const { return mFlowInertia; }
	void SetFluidViscosity( float fluidViscosity );

	/** Draws one line about the network. */
	void Debug_DisplayDetails( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos, float indent ) const;
	/** Draws the state of every junction into the world, for one frame. */
	void Debug_PipeVisualization( EDebugPipeVisualization mode ) const;

private:
	/** Drops the update list, which may point at boxes that are no longer members, and asks for a full rebuild. */
	void OnFluidIntegrantsRemoved();
	/** Makes the type current and writes it to all connections. */
	void UpdateFluidDescriptor( TSubclassOf<UKRItemDescriptor> descriptor );

	void RebuildUpdateList();

	// The passes of a liquid step, in their order.
	void TickPhysics( float dt );
	void UpdatePressureGroups( PipeJunction& junction );
	/** Raises the heads behind each valve to those at its inlet, also where several valves follow each other. */
	void PassHeadsThroughValves();
	/** Does that for the valve whose inlet is at the junction. Returns whether a head has risen. */
	bool UpdatePropagatedPressure( const PipeJunction& junction );
	void UpdatePressure( PipeJunction& junction );
	static void PreUpdateFlow( PipeJunction& junction );
	void UpdateFlow( PipeJunction& junction, float dt ) const;
	static void UpdateContent( PipeJunction& junction );
	static void PostUpdatePressureGroups( PipeJunction& junction );

	// The passes in which a gas step differs.
	void TickPhysics_Gas( float dt );
	static void UpdatePressure_Gas( PipeJunction& junction );
	void UpdateFlow_Gas( PipeJunction& junction, float dt ) const;

	/** Returns the flow after dt seconds under a force per unit of flow, before any limit. */
	float AccelerateFlow( float flow, float force, float dt ) const;

	int32 CreatePressureGroup() { return mPressureGroups.Emplace(); }
	/** Returns the top of the group's tree, or the group that is reached after 100 hops. */
	int32 FindTopMostPressureGroupIndex( int32 index ) const;
	PressureGroup& GetTopPressureGroup( int32 index ) { return mPressureGroups[ FindTopMostPressureGroupIndex( index ) ]; }
	/** Returns the head of the box's group, or the level of a box without a group. */
	float GetPressureHead( const FFluidBox& box ) const;
	/** Returns the group of a full box, raised to the heads of the box itself. A box without a group gets one. */
	PressureGroup& RaiseOwnPressureGroup( FFluidBox& fullBox );
	/** Puts two full boxes into one group. */
	void JoinPressureGroups( FFluidBox& current, FFluidBox& previous );

	UPROPERTY( SaveGame, Replicated )
	int32 mPipeNetworkID = INDEX_NONE;

	UPROPERTY( SaveGame, Replicated )
	TSubclassOf<UKRItemDescriptor> mFluidDescriptor;

	/** The form of the type that was last applied. It chooses between the liquid and the gas step. */
	EResourceForm mFluidForm = EResourceForm::RF_INVALID;

	UPROPERTY()
	TSubclassOf<UKRItemDescriptor> mPendingFluidDescriptor;
	/** Guards mPendingFluidDescriptor while machines claim a type in the factory tick. */
	FCriticalSection mPendingFluidDescriptorLock;

	/** The acceleration of gravity, in metres per second squared. */
	float mGravity = 0.f;
	/** The share of a flow that is lost in a second. */
	float mFlowDamping = 0.1f;
	/** The factor on all forces that drive a flow. */
	float mFlowFactor = 0.57f;
	float mFlowInertia = 1.f;

	/** The members. Each removes itself when it is destroyed. */
	TArray<IKRFluidIntegrantInterface*> mFluidIntegrants;

	/** The members as they are saved; filled only while the game is saved or loaded. */
	UPROPERTY( SaveGame )
	TArray<TScriptInterface<IKRFluidIntegrantInterface>> mFluidIntegrantScriptInterfaces;

	TArray<PipeJunction> mUpdateList;
	/** The indices of the junctions at the inlets of valves, in the order of the update list or in the reverse order. */
	TArray<int32> mValveInlets;
	TArray<PressureGroup> mPressureGroups;

	bool mRebuildUpdateList = false;
	bool mNeedFullRebuild = false;
	/** Whether the current type must be written to the connections again, because there are new members. */
	bool mUpdateFluidDescriptor = false;
};
