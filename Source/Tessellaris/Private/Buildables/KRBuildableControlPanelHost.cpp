/*
 * Finds the buildings that a control panel commands: those of mControlledBuildableType in the
 * circuit on its downstream connection. Each rebuild of the circuits repeats the search from
 * scratch and notifies listeners afterwards.
 */
#include "Buildables/KRBuildableControlPanelHost.h"

#include "KRLogCategories.h"
#include "Power/KRCircuit.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Power/KRCircuitSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableControlPanelHost )

void AKRBuildableControlPanelHost::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		// Looked up by name on the server alone. Where it stays null, the search finds no circuit
		// and the list ends up empty.
		mDownstreamConnection = FindObjectFast<UKRCircuitConnectionComponent>( this, TEXT( "DownstreamConnection" ) );
	}
}

void AKRBuildableControlPanelHost::OnCircuitsRebuilt()
{
	Super::OnCircuitsRebuilt();
	SearchDownstreamCircuit();
}

TArray<AKRBuildable*> AKRBuildableControlPanelHost::GetControlledBuildables( TSubclassOf<AKRBuildable> outputType ) const
{
	// The caller may treat the results as outputType, so that must be the controlled type or one
	// of its parents.
	check( mControlledBuildableType && mControlledBuildableType->IsChildOf( outputType ) );
	return mControlledBuildables;
}

void AKRBuildableControlPanelHost::SearchDownstreamCircuit()
{
	// Emptied before any test, so that a lost circuit leaves no buildings of the old one behind.
	mControlledBuildables.Reset();
	const AKRCircuitSubsystem* const Subsystem = AKRCircuitSubsystem::Get( GetWorld() );
	const UKRCircuit* const Circuit = Subsystem && mDownstreamConnection ? Subsystem->FindCircuit( mDownstreamConnection->GetCircuitID() ) : nullptr;
	if( Circuit && mControlledBuildableType )
	{
		for( const UKRCircuitConnectionComponent* Member : Circuit->GetComponents() )
		{
			AKRBuildable* const Building = Member ? Cast<AKRBuildable>( Member->GetOwner() ) : nullptr;
			if( Building && Building->IsA( mControlledBuildableType ) )
			{
				mControlledBuildables.Add( Building );
				UE_LOG( LogCircuit, Log, TEXT( "Control panel host: found buildable in circuit: %s" ), *Building->GetName() );
			}
		}
	}
	ControlledBuildablesChanged();
	mOnControlledBuildablesChanged.Broadcast();
}
