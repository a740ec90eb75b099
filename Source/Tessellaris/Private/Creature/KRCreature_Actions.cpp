#include "AI/KRAction.h"
#include "AI/KRDamageTypeAccumulator.h"
#include "AI/KRStimulusAccumulator.h"
#include "BehaviorTree/BehaviorTree.h"
#include "Creature/KRCreature.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureInterruptTest.h"
#include "Creature/KRCreatureMovementComponent.h"
#include "Engine/World.h"
#include "KRLogCategories.h"

static bool HasStateBit( uint8 stateMask, ECreatureState state ) { return ( stateMask & static_cast<uint8>( state ) ) != 0; }

// ---------------------------------------------------------------------------------------------------------------------
// The names of the actions

static FString GetActionEntryName( const UKRAction* action ) { return action ? action->GetActionLabel() : FString( TEXT( "Null" ) ); }

void AKRCreature::RenameActionArrayEntries()
{
	for( FCreatureAction& Entry : mCreatureActionsSetup )
	{
		Entry.ActionName = GetActionEntryName( Entry.Action );
	}
	for( FCreatureActionInterrupt& Entry : mCreatureActionInterrupts )
	{
		Entry.ActionName = GetActionEntryName( Entry.Action );
	}
}

void AKRCreature::PostLoad()
{
	Super::PostLoad();
	RenameActionArrayEntries();
}

void AKRCreature::OnConstruction( const FTransform& transform )
{
	Super::OnConstruction( transform );
	RenameActionArrayEntries();
}

void AKRCreature::BeginDestroy()
{
	for( const FCreatureAction& Entry : mCreatureActionsSetup )
	{
		if( IsValid( Entry.Action ) )
		{
			Entry.Action->ConditionalBeginDestroy();
		}
	}
	for( const FCreatureActionInterrupt& Entry : mCreatureActionInterrupts )
	{
		if( IsValid( Entry.Action ) )
		{
			Entry.Action->ConditionalBeginDestroy();
		}
	}
	Super::BeginDestroy();
}

// ---------------------------------------------------------------------------------------------------------------------
// Binding the actions to the creature and its controller

void AKRCreature::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	if( !HasAuthority() )
	{
		InitializeActions( nullptr );
		InitializeInterrupts( nullptr );
	}
}

void AKRCreature::InitializeActions( AController* controller )
{
	for( const FCreatureAction& Entry : mCreatureActionsSetup )
	{
		if( !IsValid( Entry.Action ) )
		{
			UE_LOG( LogAction, Error, TEXT( "[%d] %s - has NULL action in the \"creature action setup\" array." ), int32( GetNetMode() ), *GetName() );
		}
		else if( !Entry.Action->InitializeAction( controller, this ) )
		{
			UE_LOG(
				LogAction, Error, TEXT( "[%d] %s - Failed to initialize action: \"%s\"" ), int32( GetNetMode() ), *GetName(), *Entry.Action->GetActionLabel() );
		}
		else if( Entry.StartsWithCooldown && HasAuthority() )
		{
			StartActionInCooldown( *Entry.Action );
		}
	}
}

void AKRCreature::InitializeInterrupts( AController* controller )
{
	for( const FCreatureActionInterrupt& Entry : mCreatureActionInterrupts )
	{
		if( !IsValid( Entry.Action ) )
		{
			UE_LOG( LogAction, Error, TEXT( "[%d] %s - has NULL action in the \"creature action interrupts\" array." ), int32( GetNetMode() ), *GetName() );
		}
		else if( !Entry.Action->InitializeAction( controller, this ) )
		{
			UE_LOG( LogAction, Error, TEXT( "[%d] %s - Failed to initialize interrupt action: \"%s\"" ), int32( GetNetMode() ), *GetName(),
				*Entry.Action->GetActionLabel() );
		}

		for( UKRCreatureInterruptTest* const Test : Entry.Interrupts )
		{
			if( IsValid( Test ) )
			{
				Test->Initialize( this, Cast<AKRCreatureController>( controller ), nullptr );
			}
			else
			{
				UE_LOG( LogAction, Error, TEXT( "[%d] %s - has NULL interrupt test in the \"interrupts\" array." ), int32( GetNetMode() ), *GetName() );
			}
		}
	}
}

void AKRCreature::StartActionInCooldown( UKRAction& action ) { action.SetActionLastFinishTime( static_cast<float>( action.GetWorld()->GetTimeSeconds() ) ); }

void AKRCreature::PossessedBy( AController* newController )
{
	InitializeActions( newController );
	InitializeInterrupts( newController );

	mCreatureController = Cast<AKRCreatureController>( newController );
	if( IsValid( mCreatureController ) )
	{
		mCreatureController->mOnCreatureStateChanged.AddUniqueDynamic( this, &AKRCreature::OnCreatureStateChanged );
		mCurrentBehaviorState = mCreatureController->GetCurrentCreatureState(); // The controller has chosen its first state already.
	}
	UpdateCreatureNavAgentProps();
	Super::PossessedBy( newController );
}

void AKRCreature::UpdateCreatureNavAgentProps()
{
	FNavAgentProperties Properties;
	UKRCreatureMovementComponent* const Movement = GetCreatureCharacterMovement();
	if( IsValid( Movement ) && GetAdjustedNavAgentProps( Properties, GetWorld() ) )
	{
		Movement->SetNavAgentProperties( Properties );
		if( IsValid( mCreatureController ) )
		{
			mCreatureController->UpdateNavigationComponents();
		}
	}
}

void AKRCreature::UnPossessed()
{
	Super::UnPossessed();
	if( IsValid( mCreatureController ) )
	{
		mCreatureController->mOnCreatureStateChanged.RemoveDynamic( this, &AKRCreature::OnCreatureStateChanged );
	}
	mCreatureController = nullptr;
}

void AKRCreature::OnCreatureStateChanged( AKRCreatureController* creatureController, ECreatureState previousState, ECreatureState newState )
{
	mCurrentBehaviorState = newState;
	for( const FCreatureAction& Entry : mCreatureActionsSetup )
	{
		const bool BecomesAvailable = HasStateBit( Entry.RequiredStates, newState ) && !HasStateBit( Entry.RequiredStates, previousState );
		if( Entry.StartsWithCooldown && IsValid( Entry.Action ) && BecomesAvailable )
		{
			StartActionInCooldown( *Entry.Action );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Queries

TArray<UKRAction*> AKRCreature::GetAvailableActionsForState( ECreatureState state ) const
{
	TArray<UKRAction*> Actions;
	for( const FCreatureAction& Entry : mCreatureActionsSetup )
	{
		if( HasStateBit( Entry.RequiredStates, state ) )
		{
			Actions.Add( Entry.Action );
		}
	}
	return Actions;
}

TArray<UKRAction*> AKRCreature::GetAllCreatureActions() const
{
	TArray<UKRAction*> Actions;
	for( const FCreatureAction& Entry : mCreatureActionsSetup )
	{
		Actions.Add( Entry.Action );
	}
	return Actions;
}

UBehaviorTree* AKRCreature::GetOverrideBehaviorTreeForState( ECreatureState state ) const
{
	const FCreatureBehaviorOverride* const Override = mOverrideBehaviorTrees.FindByPredicate(
		[ state ]( const FCreatureBehaviorOverride& entry ) { return HasStateBit( entry.OverriddenStates, state ); } );
	return Override ? Override->BehaviorTree : nullptr;
}

bool AKRCreature::HasOverriddenBehaviorState( ECreatureState state ) const { return IsValid( GetOverrideBehaviorTreeForState( state ) ); }

TArray<UKRStimulusAccumulator*> AKRCreature::GetStimuliAccumulatorsStress() const { return TArray<UKRStimulusAccumulator*>( mStimuliStressAccumulators ); }

TArray<UKRDamageTypeAccumulator*> AKRCreature::GetDamageTypeAccumulatorsStress() const
{
	return TArray<UKRDamageTypeAccumulator*>( mDamageTypeStressAccumulators );
}
