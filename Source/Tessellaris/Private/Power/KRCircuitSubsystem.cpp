/*
 * Holds the circuits by ID and drives them once per frame. On the server a tick first rebuilds
 * marked circuits, then handles changed ones, then regroups them if needed and simulates the
 * groups, so that each stage works on the result of the one before. Listeners are told last.
 * Clients compute none of this: the circuits reach them as replicated subobjects, and they refill
 * their map from a replicated array. A save stores the map itself, and loading throws out entries
 * whose circuit is missing or does not match its key.
 */
#include "Power/KRCircuitSubsystem.h"

#include "Buildables/KRBuildableCircuitBridge.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Power/KRCircuitGroup.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPriorityPowerSwitchInfo.h"
#include "ProfilingDebugging/CsvProfiler.h"
#include "Save/KRArchiveCount.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCircuitSubsystem )

AKRCircuitSubsystem::AKRCircuitSubsystem()
{
	PrimaryActorTick.bCanEverTick = true;
	// AddReplicatedSubObject, which BeginPlay and RegisterCircuit use, takes effect with this
	// flag.
	bReplicateUsingRegisteredSubObjectList = true;
}

AKRCircuitSubsystem* AKRCircuitSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mCircuitSubsystem ); }

AKRCircuitSubsystem* AKRCircuitSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mCircuitSubsystem );
}

void AKRCircuitSubsystem::AddReferencedObjects( UObject* inThis, FReferenceCollector& collector )
{
	// Keeps the circuits in the map alive through garbage collection.
	collector.AddReferencedObjects( CastChecked<AKRCircuitSubsystem>( inThis )->mCircuits, inThis );
	Super::AddReferencedObjects( inThis, collector );
}

void AKRCircuitSubsystem::BeginPlay()
{
	Super::BeginPlay();
	if( !HasAuthority() )
	{
		return;
	}
	for( const auto& Entry : mCircuits )
	{
		if( IsValid( Entry.Value ) )
		{
			// Circuits from a save are put into the map by SerializeCircuits without passing
			// through RegisterCircuit, so they are registered for replication here.
			AddReplicatedSubObject( Entry.Value );
		}
	}
}

void AKRCircuitSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	ClearAllTimers();
	Super::EndPlay( endPlayReason );
}

// ---------------------------------------------------------------------------------------------------------------------
// The tick

void AKRCircuitSubsystem::Tick( float deltaTime )
{
	CSV_SCOPED_TIMING_STAT_GLOBAL( Power );
	Super::Tick( deltaTime );
	if( HasAuthority() )
	{
		// The order matters: a rebuild sets mHasChanged, which the next call handles in the same
		// tick, and both may mark the groups dirty before PreTickCircuitGroups looks.
		RebuildMarkedCircuits();
		UpdateChangedCircuits();
		if( mCircuitsChanged )
		{
			NotifyCircuitBridges( &AKRBuildableCircuitBridge::OnCircuitsRebuilt );
		}
		PreTickCircuitGroups( deltaTime );
		for( UKRCircuitGroup* Group : mCircuitGroups )
		{
			if( Group )
			{
				Group->TickCircuitGroup( deltaTime );
			}
		}
	}

	if( mCircuitsChanged )
	{
		// Cleared before the broadcast, so that a change which a listener causes is kept for the
		// next tick.
		mCircuitsChanged = false;
		mOnCircuitsRebuiltDelegate.Broadcast();
	}
	if( mCircuitGroupsRebuilt )
	{
		mCircuitGroupsRebuilt = false;
		mOnCircuitGroupsRebuiltDelegate.Broadcast();
	}
}

void AKRCircuitSubsystem::RebuildMarkedCircuits()
{
	// The IDs are collected first, because RebuildCircuit adds circuits to the map and removes
	// them from it, which must not happen during the iteration.
	TArray<int32> MarkedIDs;
	for( const auto& Entry : mCircuits )
	{
		if( Entry.Value->mNeedFullRebuild )
		{
			MarkedIDs.Add( Entry.Key );
		}
	}
	if( MarkedIDs.IsEmpty() )
	{
		return;
	}

	UE_LOG( LogCircuit, Log, TEXT( "Tick, rebuilding %i circuits." ), MarkedIDs.Num() );
	for( int32 Index = MarkedIDs.Num() - 1; Index >= 0; --Index )
	{
		RebuildCircuit( MarkedIDs[ Index ] );
	}
	mCircuitGroupsDirty = true;
	mCircuitsChanged = true;
}

void AKRCircuitSubsystem::UpdateChangedCircuits()
{
	TArray<int32> TrivialIDs;
	for( const auto& Entry : mCircuits )
	{
		UKRCircuit& Circuit = *Entry.Value;
		if( !Circuit.mHasChanged )
		{
			continue;
		}
		UE_LOG( LogCircuit, Log, TEXT( "Tick, circuit '%i' has changed, calling OnCircuitChanged." ), Entry.Key );
		// Cleared before the call, so that a mark set inside OnCircuitChanged survives until the
		// next tick.
		Circuit.mHasChanged = false;
		Circuit.OnCircuitChanged();
		if( Circuit.IsTrivial() )
		{
			// Removal waits for the end of the loop, which is still iterating over the map. For
			// the same reason OnCircuitChanged must not add or remove circuits.
			TrivialIDs.Add( Entry.Key );
		}
		mCircuitsChanged = true;
	}

	UE_CLOG( !TrivialIDs.IsEmpty(), LogCircuit, Log, TEXT( "Tick, removing %i trivial circuits." ), TrivialIDs.Num() );
	for( const int32 CircuitID : TrivialIDs )
	{
		RemoveCircuit( CircuitID );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Replication

void AKRCircuitSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCircuitSubsystem, mReplicatedCircuits );
	DOREPLIFETIME( AKRCircuitSubsystem, mPriorityPowerSwitchInfos );
}

void AKRCircuitSubsystem::PreReplication( IRepChangedPropertyTracker& changedPropertyTracker )
{
	Super::PreReplication( changedPropertyTracker );
	// A TMap cannot be replicated, so its circuits are copied into an array. The keys need no
	// copy, since each circuit replicates its own ID.
	mReplicatedCircuits.Reset();
	for( const auto& Entry : mCircuits )
	{
		mReplicatedCircuits.Add( Entry.Value );
	}
}

void AKRCircuitSubsystem::OnRep_ReplicatedCircuits()
{
	mCircuits.Reset();
	for( UKRCircuit* Circuit : mReplicatedCircuits )
	{
		// An entry is null while the circuit's object has not arrived on this client.
		if( Circuit )
		{
			mCircuits.Add( Circuit->GetCircuitID(), Circuit );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Saving

void AKRCircuitSubsystem::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	if( ar.IsSaveGame() )
	{
		SerializeCircuits( ar );
	}
}

void AKRCircuitSubsystem::SerializeCircuits( FArchive& ar )
{
	if( !ar.IsLoading() )
	{
		// Writes the count and then an ID and a circuit per entry. The loading code below depends
		// on that layout.
		ar << mCircuits;
		return;
	}

	// The map is read by hand, because a file may name objects of any class.
	mCircuits.Empty();
	int32 NumCircuits = 0;
	ar << NumCircuits;
	// Each entry takes at least the four bytes of its ID, which limits how many the archive can
	// hold.
	if( !CheckArchiveCount( ar, NumCircuits, sizeof( int32 ) ) )
	{
		return;
	}
	for( int32 Index = 0; Index < NumCircuits && !ar.IsError(); ++Index )
	{
		int32 CircuitID = INDEX_NONE;
		UObject* Circuit = nullptr;
		ar << CircuitID << Circuit;
		// An object of another class becomes null here, and PostLoadGame drops the entry.
		mCircuits.Add( CircuitID, Cast<UKRCircuit>( Circuit ) );
	}
}

void AKRCircuitSubsystem::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	const int32 NumLoaded = mCircuits.Num();
	for( auto It = mCircuits.CreateIterator(); It; ++It )
	{
		// RebuildCircuit asserts that key and ID agree. If a circuit with ID 7 is listed under
		// both 5 and 7, the entry for 5 goes.
		if( !It.Value() || It.Key() == INDEX_NONE || It.Value()->GetCircuitID() != It.Key() )
		{
			It.RemoveCurrent();
		}
	}
	UE_CLOG( mCircuits.Num() < NumLoaded, LogGame, Warning,
		TEXT(
			"Cleaned up %d invalid circuits when loading the circuit subsystem. Some of the circuit components might need an explicit rebuild to form a valid circuit." ),
		NumLoaded - mCircuits.Num() );
}

// ---------------------------------------------------------------------------------------------------------------------
// Debugging

void AKRCircuitSubsystem::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	if( !debugDisplay.IsDisplayOn( TEXT( "Circuits" ) ) )
	{
		return;
	}
	constexpr float Indent = 8.f;
	FDisplayDebugManager& Display = canvas->DisplayDebugManager;
	Display.DrawString( GetName() );
	Display.DrawString( FString::Printf( TEXT( "Number of circuits: %i" ), mCircuits.Num() ) );
	Display.DrawString( FString::Printf( TEXT( "Number of groups: %i" ), mCircuitGroups.Num() ) );
	Display.DrawString( FString::Printf( TEXT( "ID counter: %i" ), mIDCounter ) );

	Display.DrawString( TEXT( "Circuits" ) );
	for( const auto& Entry : mCircuits )
	{
		Display.DrawString( FString::Printf( TEXT( "Circuit %i" ), Entry.Key ), Indent );
		Entry.Value->DisplayDebug( canvas, debugDisplay, YL, YPos, 2.f * Indent );
	}

	Display.DrawString( TEXT( "Circuit Groups" ) );
	for( int32 Index = 0; Index < mCircuitGroups.Num(); ++Index )
	{
		Display.DrawString( FString::Printf( TEXT( "Group %i:" ), Index ), Indent );
		if( UKRCircuitGroup* const Group = mCircuitGroups[ Index ] )
		{
			Group->DisplayDebug( canvas, debugDisplay, YL, YPos, 2.f * Indent );
		}
	}

	Display.DrawString( TEXT( "Priority Power Switch Infos" ) );
	for( const AKRPriorityPowerSwitchInfo* Info : PowerCircuit_GetPriorityPowerSwitchInfos() )
	{
		const TCHAR* const State = Info->IsSwitchOn() ? TEXT( "On" ) : TEXT( "Off" );
		Display.DrawString( FString::Printf( TEXT( "Name: '%s', Prio: %i, State: %s" ), *Info->GetSwitchName(), Info->GetPriority(), State ), Indent );
	}
}

void AKRCircuitSubsystem::Debug_DumpCircuitsToLog() const
{
	for( const auto& Entry : mCircuits )
	{
		Entry.Value->Debug_LogState();
	}
}
