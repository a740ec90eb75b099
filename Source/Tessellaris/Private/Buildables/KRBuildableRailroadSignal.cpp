/*
 * Places a signal at a rail joint, lets it watch one signal block and turns the state of that
 * block into an aspect, a validation and a visual state number. Guarded connections name the
 * signal as their facing signal and observed ones as their trailing signal, and either list can be
 * completed from the other through the joined tracks. The server works out the values when the
 * block's delegate fires and replicates them; clients redraw and broadcast what arrives. Drawing
 * also depends on significance and on the build effect, so mVisualState can differ from
 * mAppliedVisualState.
 */
#include "Buildables/KRBuildableRailroadSignal.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRVisualState.h"
#include "Engine/World.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRailroadSignal )

AKRBuildableRailroadSignal::AKRBuildableRailroadSignal()
{
	mSignalComponent = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( TEXT( "Signal Component" ) );
	mSignalComponent->SetupAttachment( RootComponent );
	mSignalComponent->SetCollisionProfileName( KRCollisionProfile::BuildingMesh );
}

void AKRBuildableRailroadSignal::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The observed connections and mIsBiDirectional are not sent. A client sees the effect of the
	// direction through mVisualState.
	DOREPLIFETIME( AKRBuildableRailroadSignal, mGuardedConnections );
	DOREPLIFETIME( AKRBuildableRailroadSignal, mAspect );
	DOREPLIFETIME( AKRBuildableRailroadSignal, mBlockValidation );
	DOREPLIFETIME( AKRBuildableRailroadSignal, mVisualState );
}

void AKRBuildableRailroadSignal::BeginPlay()
{
	if( mDrawDebugVisualState )
	{
		// With debug drawing on, the signal is significant from the start and is not registered
		// for significance, which is why EndPlay skips the removal under the same condition.
		mIsSignificant = true;
	}
	else
	{
		UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	}

	Super::BeginPlay();

	if( !HasAuthority() )
	{
		// A client has no block to derive anything from and shows the state it was sent.
		ApplyVisualState( mVisualState );
		return;
	}

	// The connections come first because UpdateDirectionality reads the observed ones. The
	// subsystem is told last, when both lists are filled. Without a block so far, the signal
	// starts out as stop and unvalidated.
	UpdateConnections();
	UpdateAspect();
	UpdateBlockValidation();
	UpdateDirectionality();
	FlushNetDormancy();
	if( AKRRailroadSubsystem* const Subsystem = AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		Subsystem->AddSignal( this );
	}
	if( mDrawDebugVisualState )
	{
		OnDrawDebugVisualState();
	}
}

void AKRBuildableRailroadSignal::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( !mDrawDebugVisualState )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildableRailroadSignal::Destroyed()
{
	DisconnectSignal();
	Super::Destroyed();
}

void AKRBuildableRailroadSignal::PreUpgrade_Implementation()
{
	Super::PreUpgrade_Implementation();
	// Destroyed may call DisconnectSignal again later. By then both lists are empty, and what
	// repeats is the RemoveSignal call.
	DisconnectSignal();
}

void AKRBuildableRailroadSignal::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );

	// Null entries must go before the loops at the end, which use each connection without a check.
	// RemoveAllSwap may change the order of the entries.
	if( const int32 NumRemoved = mGuardedConnections.RemoveAllSwap( []( const auto& connection ) { return !connection; } ) )
	{
		UE_LOG( LogSave, Warning, TEXT( "Warning, found %i nullpointers in mGuardedConnections during load" ), NumRemoved );
	}
	if( const int32 NumRemoved = mObservedConnections.RemoveAllSwap( []( const auto& connection ) { return !connection; } ) )
	{
		UE_LOG( LogSave, Warning, TEXT( "Warning, found %i nullpointers in mObservedConnections during load" ), NumRemoved );
	}
	if( mOwningConnection )
	{
		// A connection loaded in mOwningConnection moves into the guarded list, and the field is
		// cleared so that this happens once.
		AddGuardedConnection( mOwningConnection );
		mOwningConnection = nullptr;
	}

	// The connections do not save their signals. UpdateConnections only finds those that are joined to others, and the track on one side may be missing.
	for( UKRRailroadTrackConnectionComponent* const Connection : mGuardedConnections )
	{
		Connection->SetFacingSignal( this );
	}
	for( UKRRailroadTrackConnectionComponent* const Connection : mObservedConnections )
	{
		Connection->SetTrailingSignal( this );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The joint

TArray<UKRRailroadTrackConnectionComponent*> AKRBuildableRailroadSignal::GetGuardedConnections() const { return mGuardedConnections; }

TArray<UKRRailroadTrackConnectionComponent*> AKRBuildableRailroadSignal::GetObservedConnections() const { return mObservedConnections; }

void AKRBuildableRailroadSignal::AddGuardedConnection( UKRRailroadTrackConnectionComponent* connection )
{
	check( connection );
	// Set even if the connection is already listed, so calling this again repairs a connection
	// that has lost its signal. Dormancy is flushed just for a new entry, because that alone
	// changes the replicated array.
	connection->SetFacingSignal( this );
	if( !mGuardedConnections.Contains( connection ) )
	{
		mGuardedConnections.Add( connection );
		FlushNetDormancy();
	}
}

void AKRBuildableRailroadSignal::AddObservedConnection( UKRRailroadTrackConnectionComponent* connection )
{
	check( connection );
	connection->SetTrailingSignal( this );
	mObservedConnections.AddUnique( connection );
}

void AKRBuildableRailroadSignal::RemoveConnection( UKRRailroadTrackConnectionComponent* connection )
{
	// Another signal may have taken over the connection by now, and its pointer must stay.
	if( connection->GetFacingSignal() == this )
	{
		connection->SetFacingSignal( nullptr );
	}
	if( connection->GetTrailingSignal() == this )
	{
		connection->SetTrailingSignal( nullptr );
	}
	if( mGuardedConnections.Remove( connection ) > 0 )
	{
		FlushNetDormancy();
	}
	mObservedConnections.Remove( connection );
	// With the last connection gone there is no joint left to watch. Dropping the block and
	// updating turns the signal to stop and unvalidated, with visual state 111 unless a build
	// effect is playing.
	if( mGuardedConnections.IsEmpty() && mObservedConnections.IsEmpty() )
	{
		SetObservedBlock( nullptr );
		OnBlockChanged();
	}
}

void AKRBuildableRailroadSignal::UpdateConnections()
{
	const auto IsGone = []( const UKRRailroadTrackConnectionComponent* connection ) { return !IsValid( connection ); };
	if( mGuardedConnections.RemoveAll( IsGone ) > 0 )
	{
		FlushNetDormancy();
	}
	mObservedConnections.RemoveAll( IsGone );

	// Completes each side from the other. If the signal guards A, and A is joined to C and D, then
	// C and D become observed; if C is also joined to B, the second loop adds B as guarded. Each
	// loop adds to the array it is not walking, since growing an array during its own ranged loop
	// is an error.
	for( const UKRRailroadTrackConnectionComponent* const Guarded : mGuardedConnections )
	{
		for( UKRRailroadTrackConnectionComponent* const Joined : Guarded->GetConnections() )
		{
			if( IsValid( Joined ) )
			{
				AddObservedConnection( Joined );
			}
		}
	}
	for( const UKRRailroadTrackConnectionComponent* const Observed : mObservedConnections )
	{
		for( UKRRailroadTrackConnectionComponent* const Joined : Observed->GetConnections() )
		{
			if( IsValid( Joined ) )
			{
				AddGuardedConnection( Joined );
			}
		}
	}
}

bool AKRBuildableRailroadSignal::GuardsTrackOf( const FKRRailroadSignalBlock& block ) const
{
	return mGuardedConnections.ContainsByPredicate(
		[ &block ]( const UKRRailroadTrackConnectionComponent* connection ) { return connection->GetSignalBlock().Pin().Get() == &block; } );
}

int32 AKRBuildableRailroadSignal::FindTrackGraphID() const
{
	for( const UKRRailroadTrackConnectionComponent* const Connection : mGuardedConnections )
	{
		const AKRBuildableRailroadTrack* const Track = IsValid( Connection ) ? Connection->GetTrack() : nullptr;
		// Tracks that have no graph yet are passed over, so one guarded track with an ID is
		// enough. INDEX_NONE comes back if there is none.
		if( Track && Track->GetTrackGraphID() != INDEX_NONE )
		{
			return Track->GetTrackGraphID();
		}
	}
	return INDEX_NONE;
}

void AKRBuildableRailroadSignal::DisconnectSignal()
{
	if( !HasAuthority() )
	{
		return;
	}
	if( const TSharedPtr<FKRRailroadSignalBlock> Block = mObservedBlock.Pin() )
	{
		// The delegate is unbound first, so that this block can no longer call back into a signal
		// that is being taken apart.
		Block->mOnBlockChangedDelegate.Remove( mBlockChangedHandle );
		mObservedBlock.Reset();
	}

	// The subsystem finds the graph through the guarded connections.
	if( AKRRailroadSubsystem* const Subsystem = AKRRailroadSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RemoveSignal( this );
	}
	while( !mGuardedConnections.IsEmpty() )
	{
		// The entry is popped in any case, but the connection is cleared only if it still names
		// this signal.
		if( UKRRailroadTrackConnectionComponent* const Connection = mGuardedConnections.Pop(); Connection && Connection->GetFacingSignal() == this )
		{
			Connection->SetFacingSignal( nullptr );
		}
	}
	while( !mObservedConnections.IsEmpty() )
	{
		if( UKRRailroadTrackConnectionComponent* const Connection = mObservedConnections.Pop(); Connection && Connection->GetTrailingSignal() == this )
		{
			Connection->SetTrailingSignal( nullptr );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// What the signal shows

void AKRBuildableRailroadSignal::SetObservedBlock( const TWeakPtr<FKRRailroadSignalBlock>& block )
{
	if( const TSharedPtr<FKRRailroadSignalBlock> OldBlock = mObservedBlock.Pin() )
	{
		// Without this the signal would go on reacting to a block it has left. A null block is
		// allowed and simply ends the watch, as RemoveConnection does.
		OldBlock->mOnBlockChangedDelegate.Remove( mBlockChangedHandle );
	}
	mBlockChangedHandle.Reset();
	mObservedBlock = block;
	if( const TSharedPtr<FKRRailroadSignalBlock> NewBlock = block.Pin() )
	{
		mBlockChangedHandle = NewBlock->mOnBlockChangedDelegate.AddUObject( this, &AKRBuildableRailroadSignal::OnBlockChanged );
		if( mIsPathSignal )
		{
			// One path signal is enough to mark the block as a path block. An ordinary signal
			// leaves the mark as it is.
			NewBlock->SetIsPathBlock( true );
		}
	}
}

void AKRBuildableRailroadSignal::OnBlockChanged()
{
	const ERailroadSignalAspect OldAspect = mAspect;
	const ERailroadBlockValidation OldValidation = mBlockValidation;
	const int16 OldVisualState = mVisualState;
	// Each step redraws on its own, so the visual state is settled only after the third. If a
	// block turns valid and clear, UpdateAspect still sees the old validation and stays at 111,
	// and UpdateBlockValidation then moves it to 30 or 32.
	UpdateAspect();
	UpdateBlockValidation();
	UpdateDirectionality();
	if( mAspect != OldAspect || mBlockValidation != OldValidation || mVisualState != OldVisualState )
	{
		FlushNetDormancy(); // Each rebuild of the blocks calls this for all signals of the graph, and most of them show what they did before.
	}
}

void AKRBuildableRailroadSignal::UpdateAspect()
{
	const TSharedPtr<FKRRailroadSignalBlock> Block = mObservedBlock.Pin();
	const bool IsBlockValid = Block && Block->GetBlockValidation() == ERailroadBlockValidation::RBV_Valid;
	// A missing or invalid block shows stop, so a signal does not report clear without a valid
	// block behind it.
	const ERailroadSignalAspect NewAspect = IsBlockValid ? Block->GetAspectFor( this ) : ERailroadSignalAspect::RSA_Stop;
	if( mAspect != NewAspect )
	{
		UE_LOG( LogRailroad, Verbose, TEXT( "UpdateAspect, aspect changed for '%s', '%s' to '%s'." ), *GetName(),
			*UEnum::GetDisplayValueAsText( mAspect ).ToString(), *UEnum::GetDisplayValueAsText( NewAspect ).ToString() );
		mAspect = NewAspect;
		mOnAspectChangedDelegate.Broadcast( mAspect );
		UpdateVisuals();
	}
}

void AKRBuildableRailroadSignal::UpdateBlockValidation()
{
	const TSharedPtr<FKRRailroadSignalBlock> Block = mObservedBlock.Pin();
	const ERailroadBlockValidation NewValidation = Block ? Block->GetBlockValidation() : ERailroadBlockValidation::RBV_Unvalidated;
	if( mBlockValidation != NewValidation )
	{
		UE_LOG( LogRailroad, Verbose, TEXT( "UpdateBlockValidation, validation changed for '%s', '%s' to '%s'." ), *GetName(),
			*UEnum::GetDisplayValueAsText( mBlockValidation ).ToString(), *UEnum::GetDisplayValueAsText( NewValidation ).ToString() );
		mBlockValidation = NewValidation;
		mOnBlockValidationChangedDelegate.Broadcast( mBlockValidation );
		UpdateVisuals();
	}
}

void AKRBuildableRailroadSignal::UpdateDirectionality()
{
	// An observed connection with a facing signal means that the same joint is also signalled for
	// the opposite direction.
	const bool IsNowBiDirectional = mObservedConnections.ContainsByPredicate(
		[]( const UKRRailroadTrackConnectionComponent* connection ) { return IsValid( connection ) && connection->GetFacingSignal(); } );
	if( mIsBiDirectional != IsNowBiDirectional )
	{
		UE_LOG( LogRailroad, Verbose, TEXT( "UpdateDirectionality, bi-directional changed for '%s', '%d' to '%d'." ), *GetName(), mIsBiDirectional,
			IsNowBiDirectional );
		mIsBiDirectional = IsNowBiDirectional;
		UpdateVisuals();
	}
}

void AKRBuildableRailroadSignal::UpdateVisuals()
{
	// The state is left alone during the build effect. UpdateVisualsAfterBuildEffect catches up
	// afterwards.
	if( mIsPlayingBuildEffect )
	{
		return;
	}
	// Any validation other than valid gives 111. For a valid block, clear gives 30 and every other
	// aspect 200, with 2 added when the signal works in one direction: a one-way signal gives 32
	// at clear and 202 at stop.
	int16 NewState = 111;
	if( mBlockValidation == ERailroadBlockValidation::RBV_Valid )
	{
		NewState = ( mAspect == ERailroadSignalAspect::RSA_Clear ? 30 : 200 ) + ( mIsBiDirectional ? 0 : 2 );
	}
	if( mVisualState != NewState )
	{
		mVisualState = NewState;
		ShowVisualState();
	}
}

void AKRBuildableRailroadSignal::ShowVisualState()
{
	// For an insignificant signal the new state just stays in mVisualState, and GainedSignificance
	// applies it later.
	if( mIsSignificant )
	{
		ApplyVisualState( mVisualState );
		OnVisualStateChanged();
		if( mDrawDebugVisualState )
		{
			OnDrawDebugVisualState();
		}
	}
}

void AKRBuildableRailroadSignal::ApplyVisualState( int16 state )
{
	// Remembered even without customization data, so that ApplyCustomizationData_Native adds it as
	// soon as initialized data comes in.
	mAppliedVisualState = state;
	if( mCustomizationData.IsInitialized() )
	{
		ApplyCustomizationData_Native( mCustomizationData );
	}
}

void AKRBuildableRailroadSignal::ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData )
{
	// The state is mixed in on every application of the data, so a change of colour does not wipe
	// out what the signal shows.
	Super::ApplyCustomizationData_Native(
		customizationData.IsInitialized() ? KRVisualState::AddTo( customizationData, mAppliedVisualState ) : customizationData );
}

void AKRBuildableRailroadSignal::OnRep_GuardedConnections()
{
	for( UKRRailroadTrackConnectionComponent* const Connection : mGuardedConnections )
	{
		// An entry can be null on a client while the connection it refers to has not been received
		// yet.
		if( Connection )
		{
			Connection->SetFacingSignal( this );
		}
	}
}

void AKRBuildableRailroadSignal::OnRep_Aspect() { mOnAspectChangedDelegate.Broadcast( mAspect ); }

void AKRBuildableRailroadSignal::OnRep_BlockValidation() { mOnBlockValidationChangedDelegate.Broadcast( mBlockValidation ); }

void AKRBuildableRailroadSignal::OnRep_VisualState()
{
	// If the value arrives before play has begun, BeginPlay applies it.
	if( HasActorBegunPlay() )
	{
		ApplyVisualState( mVisualState );
		if( mIsSignificant )
		{
			OnVisualStateChanged();
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Build effects and significance

void AKRBuildableRailroadSignal::OnBuildEffectFinished()
{
	Super::OnBuildEffectFinished();
	// UpdateVisuals does nothing while mIsPlayingBuildEffect is set, so the refresh waits for the
	// next tick, when this callback is over.
	GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableRailroadSignal::UpdateVisualsAfterBuildEffect );
}

void AKRBuildableRailroadSignal::OnBuildEffectActorFinished()
{
	Super::OnBuildEffectActorFinished();
	GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableRailroadSignal::UpdateVisualsAfterBuildEffect );
}

void AKRBuildableRailroadSignal::UpdateVisualsAfterBuildEffect()
{
	if( HasAuthority() )
	{
		UpdateVisuals();
		FlushNetDormancy();
	}
	else
	{
		// A client lacks what the state is made of, but has received the state itself.
		ShowVisualState();
	}
}

void AKRBuildableRailroadSignal::GainedSignificance_Implementation()
{
	if( !mIsSignificant )
	{
		mIsSignificant = true;
		// Brings up the latest mVisualState, including changes made while the signal was
		// insignificant.
		ApplyVisualState( mVisualState );
	}
}

void AKRBuildableRailroadSignal::LostSignificance_Implementation()
{
	if( mIsSignificant )
	{
		mIsSignificant = false;
		// Shows state 0 but leaves mVisualState untouched, so the real state can be restored.
		ApplyVisualState( 0 );
	}
}

void AKRBuildableRailroadSignal::SetupForSignificance() { mCachedBounds = GetComponentsBoundingBox(); }
