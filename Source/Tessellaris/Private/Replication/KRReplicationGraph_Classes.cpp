// The policy and the replication settings of every replicated class.

#include "Replication/KRReplicationGraph.h"

#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Buildables/KRBuildablePortalBase.h"
#include "Buildables/KRBuildableSpaceElevator.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Engine/LevelScriptActor.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KREquipmentChild.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "GameFramework/Info.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerState.h"
#include "Hologram/KRHologram.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemPickup.h"
#include "KRLogCategories.h"
#include "LevelSequenceActor.h"
#include "Pipes/KRPipeBuilderTrail.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRProjectAssembly.h"
#include "Progression/KRStartingPod.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Railroad/KRTrainReplicationActor.h"
#include "Replication/KRStaticReplicatedActor.h"
#include "Resources/KRResourceDeposit.h"
#include "Resources/KRResourceNodeBase.h"
#include "Server/KRAdminInterface.h"
#include "UObject/UObjectIterator.h"
#include "World/KRDestructibleActor.h"
#include "World/KRFallingGiftBundle.h"
#include "World/KRFoliagePickup.h"
#include "World/KRFoliageStateRepProxy.h"
#include "World/KRGasPillarCloud.h"
#include "World/KRWorldEventActor.h"

namespace
{
	/** Clients farther away than this are not told at once that a static actor was destroyed. */
	constexpr float DestructionInfoMaxDistance = 45000.f;
	/** The squared cull distance of a spatialized class that has none of its own. */
	constexpr float FallbackCullDistanceSquared = 500000000.f;

	/** The replication settings of a class that are chosen by hand. */
	struct FExplicitClassSettings
	{
		UClass* Class = nullptr;
		float CullDistance = 0.f; // 0 for none.
		float DistancePriorityScale = 1.f;
		float StarvationPriorityScale = 1.f;
		uint16 Period = 1; // In frames.
		uint16 ChannelTimeout = 4; // In frames; 0 keeps the channel open for good.

		// The table gives plain distances but the graph culls by squared ones, so 40000 turns into
		// 1600000000 here. A distance of 0 stays 0, which means no culling.
		FClassReplicationInfo ToClassInfo() const
		{
			FClassReplicationInfo Info;
			Info.SetCullDistanceSquared( FMath::Square( CullDistance ) );
			Info.DistancePriorityScale = DistancePriorityScale;
			Info.StarvationPriorityScale = StarvationPriorityScale;
			Info.ReplicationPeriodFrame = Period;
			Info.ActorChannelFrameTimeout = ChannelTimeout;
			return Info;
		}
	};

	bool IsReplicatedActorClass( UClass* candidate )
	{
		// The actor test has to come first, because GetDefault<AActor> requires a class derived
		// from AActor. Names starting with SKEL_ or REINST_ belong to temporary classes of the
		// Blueprint compiler, which should get no settings.
		if( !candidate->IsChildOf<AActor>() || !GetDefault<AActor>( candidate )->GetIsReplicated() )
		{
			return false;
		}
		const FString Name = candidate->GetName();
		return !Name.StartsWith( TEXT( "SKEL_" ) ) && !Name.StartsWith( TEXT( "REINST_" ) );
	}

	/** Returns whether the class reaches AKRBuildable or AKRStaticReplicatedActor through content classes alone. */
	bool IsContentClassOfStaticBase( const UClass* actorClass )
	{
		// The walk stops at the nearest native ancestor. A content class made straight from
		// AKRBuildable ends there and passes, while one made from a native subclass of
		// AKRBuildable ends at that subclass and fails. A native class ends at itself and fails
		// too, AKRBuildable included.
		const UClass* NativeClass = actorClass;
		while( NativeClass && !NativeClass->IsNative() )
		{
			NativeClass = NativeClass->GetSuperClass();
		}
		return NativeClass != actorClass && ( NativeClass == AKRBuildable::StaticClass() || NativeClass == AKRStaticReplicatedActor::StaticClass() );
	}

	// Dormancy is not compared, so a child that changes nothing but NetDormancy still counts as
	// equal to its parent. A replicated child of an unreplicated parent counts as different.
	bool HaveSameRelevancyFlags( const AActor& a, const AActor& b )
	{
		return a.GetIsReplicated() == b.GetIsReplicated() && a.bAlwaysRelevant == b.bAlwaysRelevant && a.bOnlyRelevantToOwner == b.bOnlyRelevantToOwner
			&& a.bNetUseOwnerRelevancy == b.bNetUseOwnerRelevancy;
	}

	bool IsRelevantByDistance( const AActor& defaults )
	{
		return defaults.GetIsReplicated() && !defaults.bAlwaysRelevant && !defaults.bOnlyRelevantToOwner && !defaults.bNetUseOwnerRelevancy;
	}
}

TMap<TSoftClassPtr<AActor>, EClassRepPolicy> UKRReplicationGraph::CustomClassRepPolicies;

// A second call for the same class replaces its policy. The map is static and is read in
// InitGlobalActorClassSettings, so a registration reaches the graphs that are initialized after
// it.
void UKRReplicationGraph::RegisterCustomClassRepPolicy( TSoftClassPtr<AActor> actorClass, EClassRepPolicy policy )
{
	CustomClassRepPolicies.Add( actorClass, policy );
}

// Explicit policies are set first, custom ones overwrite them, and ClassifyByDefaults then fills
// in classes that have no entry. The settings follow, since the choice of a cull distance depends
// on the finished policies.
void UKRReplicationGraph::InitGlobalActorClassSettings()
{
	Super::InitGlobalActorClassSettings();
	DestructInfoMaxDistanceSquared = FMath::Square( DestructionInfoMaxDistance );

	SetExplicitClassPolicies();
	for( const TPair<TSoftClassPtr<AActor>, EClassRepPolicy>& Custom : CustomClassRepPolicies )
	{
		// Get does not load the class. A soft pointer whose class is not in memory at this moment
		// gives null, and its registration is skipped for this graph.
		UClass* const Class = Custom.Key.Get();
		if( Class && Class->IsChildOf<AActor>() )
		{
			mClassPolicies.Set( Class, Custom.Value );
		}
	}

	TArray<UClass*> ReplicatedClasses;
	for( TObjectIterator<UClass> It; It; ++It )
	{
		if( IsReplicatedActorClass( *It ) )
		{
			ReplicatedClasses.Add( *It );
			ClassifyByDefaults( *It );
		}
	}

	const TArray<UClass*> ExplicitClasses = SetExplicitClassSettings();
	UReplicationGraphNode_ActorListFrequencyBuckets::DefaultSettings.NumBuckets = int32( mDynamicActorFrequencyBuckets );

	for( UClass* Class : ReplicatedClasses )
	{
		// A class at or below an explicit one gets no entry here, because its own entry would hide
		// the settings it takes from that ancestor. A subclass of APawn, for example, would lose
		// the cull distance of 40000.
		if( !ExplicitClasses.ContainsByPredicate( [ Class ]( const UClass* explicitClass ) { return Class->IsChildOf( explicitClass ); } ) )
		{
			// The order of the enumerators matters: CRP_GridStatic and the values after it count
			// as spatialized and get a cull distance. A class without a policy is treated as not
			// spatialized.
			const EClassRepPolicy* const Policy = mClassPolicies.Get( Class );
			FClassReplicationInfo Info;
			InitClassReplicationInfo( Info, Class, Policy && *Policy >= EClassRepPolicy::CRP_GridStatic, NetDriver->GetNetServerMaxTickRate() );
			GlobalActorReplicationInfoMap.SetClassInfo( Class, Info );
		}
	}

	BindDependencyEvents();
}

// ---------------------------------------------------------------------------------------------------------------------
// Policies

void UKRReplicationGraph::SetExplicitClassPolicies()
{
	const auto SetPolicy = [ this ]( EClassRepPolicy policy, std::initializer_list<UClass*> classes )
	{
		for( UClass* Class : classes )
		{
			mClassPolicies.Set( Class, policy );
		}
	};

	// Equipment, its children, foliage pickups and railroad vehicles are linked to a parent actor
	// through AddDependency instead.
	SetPolicy( EClassRepPolicy::CRP_None,
		{ APlayerState::StaticClass(), AKRPlayerController::StaticClass(), AKREquipment::StaticClass(), AKREquipmentChild::StaticClass(),
			AKRFoliagePickup::StaticClass(), AKRRailroadVehicle::StaticClass(), ALevelScriptActor::StaticClass(), ALevelSequenceActor::StaticClass(),
			UKRInventoryComponent::StaticClass(), AReplicationGraphDebugActor::StaticClass() } );
	// APlayerState derives from AInfo, so its own entry above is what keeps it out of this group.
	SetPolicy( EClassRepPolicy::CRP_AlwaysRelevant,
		{ AInfo::StaticClass(), UKRInventoryComponentEquipment::StaticClass(), AKRBuildableSpaceElevator::StaticClass(), AKRWorldEventActor::StaticClass(),
			AKRBuildablePortalBase::StaticClass(), AKRProjectAssembly::StaticClass(), AKRFallingGiftBundle::StaticClass(), AKRResourceNodeBase::StaticClass(),
			AKRConveyorChainActor_RepSizeNoCull::StaticClass() } );
	SetPolicy( EClassRepPolicy::CRP_ConditionalRelevant,
		{ AKRHologram::StaticClass(), AKRAdminInterface::StaticClass(), AKRFoliageStateRepProxy::StaticClass(), AKRLightweightBuildableRepProxy::StaticClass(),
			AKRStartingPod::StaticClass() } );
	SetPolicy( EClassRepPolicy::CRP_GridStatic,
		{ AKRBuildable::StaticClass(), AKRDestructibleActor::StaticClass(), AKRStaticReplicatedActor::StaticClass(), AKRConveyorChainActor::StaticClass(),
			AKRBuildableConveyorBelt::StaticClass(), AKRBuildableConveyorLift::StaticClass(), AKRResourceDeposit::StaticClass() } );
	SetPolicy( EClassRepPolicy::CRP_GridDynamic, { AKRPipeBuilderTrail::StaticClass() } );
	SetPolicy( EClassRepPolicy::CRP_PrioritizedGrid, { APawn::StaticClass() } );
	SetPolicy( EClassRepPolicy::CRP_ConveyorFrequencyGrid, { AKRBuildablePipeline::StaticClass() } );
}

// A class whose relevancy flags match those of its parent is left without an entry and goes by its
// nearest ancestor that has one.
void UKRReplicationGraph::ClassifyByDefaults( UClass* actorClass )
{
	// The second argument limits the test to the class itself. An entry of an ancestor must not
	// end the work here, or a child with different relevancy flags would keep the ancestor's
	// policy.
	if( mClassPolicies.Contains( actorClass, false ) )
	{
		return;
	}
	// This comes before the flags are read, so such a class becomes CRP_GridStatic even if its
	// default object is marked as always relevant.
	if( IsContentClassOfStaticBase( actorClass ) )
	{
		mClassPolicies.Set( actorClass, EClassRepPolicy::CRP_GridStatic );
		return;
	}

	const AActor& Defaults = *GetDefault<AActor>( actorClass );
	if( const AActor* const ParentDefaults = Cast<AActor>( actorClass->GetSuperClass()->GetDefaultObject() ) )
	{
		if( HaveSameRelevancyFlags( Defaults, *ParentDefaults ) )
		{
			return;
		}
		if( !IsRelevantByDistance( Defaults ) && IsRelevantByDistance( *ParentDefaults ) )
		{
			mNonSpatializedClasses.Add( actorClass );
		}
	}

	// Classes with bOnlyRelevantToOwner get no entry from these branches, nor do those that have
	// bNetUseOwnerRelevancy without bAlwaysRelevant.
	if( IsRelevantByDistance( Defaults ) )
	{
		// DORM_Never and DORM_Awake come before DORM_DormantAll in the engine's enum and give
		// CRP_GridDynamic. The dormant states, DORM_Initial included, give CRP_GridDormancy.
		mClassPolicies.Set( actorClass, Defaults.NetDormancy >= DORM_DormantAll ? EClassRepPolicy::CRP_GridDormancy : EClassRepPolicy::CRP_GridDynamic );
	}
	else if( Defaults.bAlwaysRelevant && !Defaults.bOnlyRelevantToOwner )
	{
		mClassPolicies.Set( actorClass, EClassRepPolicy::CRP_AlwaysRelevant );
	}
}

EClassRepPolicy UKRReplicationGraph::GetMappingPolicy( UClass* actorClass )
{
	if( const EClassRepPolicy* const Policy = mClassPolicies.Get( actorClass ) )
	{
		return *Policy;
	}
	UE_LOG( LogFactoryReplicationGraph, Warning,
		TEXT( "Actor Class '%s' does not have an explicit class replication policy set, falling back to CRP_ConditionalRelevant!" ),
		*actorClass->GetPathName() );
	// Storing the fallback makes later lookups of the class succeed, so the warning appears once
	// for it and not for each of its actors.
	mClassPolicies.Set( actorClass, EClassRepPolicy::CRP_ConditionalRelevant );
	return EClassRepPolicy::CRP_ConditionalRelevant;
}

// ---------------------------------------------------------------------------------------------------------------------
// Settings

TArray<UClass*> UKRReplicationGraph::SetExplicitClassSettings()
{
	// Members that a row leaves out keep the defaults of FExplicitClassSettings: the APawn row has
	// scales of 1, a period of 1 frame and a channel timeout of 4. A row also governs the
	// subclasses that have no row of their own.
	const FExplicitClassSettings Table[] = {
		{ .Class = APawn::StaticClass(), .CullDistance = 40000.f },
		{ .Class = AKRTrainReplicationActorShort::StaticClass(), .CullDistance = 96000.f },
		{ .Class = AKRTrainReplicationActorMedium::StaticClass(), .CullDistance = 112000.f },
		{ .Class = AKRTrainReplicationActorLong::StaticClass(), .CullDistance = 128000.f },
		{ .Class = AKRTrainReplicationActorVeryLong::StaticClass(), .CullDistance = 240000.f },
		{ .Class = APlayerState::StaticClass(), .DistancePriorityScale = 0.f, .ChannelTimeout = 0 },
		{ .Class = AKRFoliageStateRepProxy::StaticClass(), .CullDistance = 200000.f, .DistancePriorityScale = 0.f, .StarvationPriorityScale = 0.2f },
		{ .Class = AKRBuildableConveyorBelt::StaticClass(), .CullDistance = 80000.f },
		{ .Class = AKRBuildableConveyorLift::StaticClass(), .CullDistance = 80000.f },
		{ .Class = AKRItemPickup::StaticClass(), .CullDistance = 45000.f, .Period = 8 },
		{ .Class = AKRDestructibleActor::StaticClass(), .CullDistance = 60000.f, .DistancePriorityScale = 2.f, .StarvationPriorityScale = 2.f, .Period = 4 },
		{ .Class = AKRGasPillarCloud::StaticClass(), .CullDistance = 60000.f, .DistancePriorityScale = 2.f, .StarvationPriorityScale = 2.f, .Period = 4 },
		{ .Class = AKRConveyorChainActor::StaticClass(), .CullDistance = 20000.f, .StarvationPriorityScale = 2.f },
		{ .Class = AKRConveyorChainActor_RepSizeMedium::StaticClass(), .CullDistance = 50000.f, .StarvationPriorityScale = 2.f },
		{ .Class = AKRConveyorChainActor_RepSizeLarge::StaticClass(), .CullDistance = 100000.f, .StarvationPriorityScale = 2.f },
		{ .Class = AKRConveyorChainActor_RepSizeHuge::StaticClass(), .CullDistance = 300000.f, .StarvationPriorityScale = 2.f },
		{ .Class = AKRConveyorChainActor_RepSizeNoCull::StaticClass(), .StarvationPriorityScale = 2.f },
	};

	TArray<UClass*> Classes;
	for( const FExplicitClassSettings& Settings : Table )
	{
		GlobalActorReplicationInfoMap.SetClassInfo( Settings.Class, Settings.ToClassInfo() );
		Classes.Add( Settings.Class );
	}

	// All pipelines share the settings of their base, whatever their own default objects say.
	FClassReplicationInfo PipelineInfo;
	InitClassReplicationInfo( PipelineInfo, AKRBuildablePipeline::StaticClass(), true, NetDriver->GetNetServerMaxTickRate() );
	GlobalActorReplicationInfoMap.SetClassInfo( AKRBuildablePipeline::StaticClass(), PipelineInfo );
	Classes.Add( AKRBuildablePipeline::StaticClass() );
	return Classes;
}

// Without spatialize, the cull distance stays at the 0 that a new FClassReplicationInfo has, so
// nothing is culled by distance.
void UKRReplicationGraph::InitClassReplicationInfo( FClassReplicationInfo& info, UClass* actorClass, bool spatialize, int32 serverMaxTickRate )
{
	const AActor* const Defaults = Cast<AActor>( actorClass->GetDefaultObject() );
	if( !Defaults )
	{
		return;
	}
	if( spatialize )
	{
		// A value of 0 would mean no culling, so the fallback replaces it. Its 500000000 is
		// already squared and stands for about 22361 units.
		info.SetCullDistanceSquared( Defaults->NetCullDistanceSquared > 0.f ? Defaults->NetCullDistanceSquared : FallbackCullDistanceSquared );
	}
	info.DistancePriorityScale = 0.01f;

	// A frequency of 0 gives the longest period that can be stored.
	const float Period = float( serverMaxTickRate ) / FMath::Max( Defaults->NetUpdateFrequency, UE_SMALL_NUMBER );
	// With 30 ticks per second, a frequency of 10 gives a period of 3 frames, and a frequency of 4
	// gives 7.5, rounded to 8. A frequency of 100 gives 0.3, which is raised to 1. The clamp has
	// to come before the cast, since a value above 65535 does not fit into uint16.
	info.ReplicationPeriodFrame = uint16( FMath::RoundToInt32( FMath::Clamp( Period, 1.f, float( MAX_uint16 ) ) ) );

	UE_LOG( LogTemp, Display, TEXT( "Class: %s | ClassInfo: %s" ), *actorClass->GetName(), *info.BuildDebugStringDelta() );
}
