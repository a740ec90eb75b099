/*
 * Mirrors the power state of the pole's connections into a replicated flag, and shows a widget
 * above a connection while a player looks at it to connect. Delegates bound in BeginPlay report
 * changes, which pass through SetHasPower so that the notify runs on a real change only. The
 * widget component is built anew for each look and destroyed afterwards, so there is at most one
 * at a time.
 */
#include "Buildables/KRBuildablePowerPole.h"

#include "Components/WidgetComponent.h"
#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "UI/KRPoleConnectionsWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePowerPole )

// Height above the connection in engine units, two metres at the default scale.
static constexpr double ConnectionFeedbackHeight = 200.0;

AKRBuildablePowerPole::AKRBuildablePowerPole( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mInteractionRegisterPlayerWithCircuit = true;

	mMeshComponentProxy = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( TEXT( "PoleMeshProxy" ) );
	mMeshComponentProxy->SetupAttachment( RootComponent );
	mMeshComponentProxy->SetGenerateOverlapEvents( false );
}

void AKRBuildablePowerPole::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePowerPole, mHasPower );
}

void AKRBuildablePowerPole::BeginPlay()
{
	Super::BeginPlay();

	// Fills the array that GetPowerCircuit reads. Until then the pole reports no circuit.
	GetComponents( mPowerConnections );
	for( UKRPowerConnectionComponent* Connection : mPowerConnections )
	{
		Connection->OnConnectionChanged.AddUObject( this, &AKRBuildablePowerPole::OnPowerConnectionChanged );
		if( HasAuthority() )
		{
			// Only the server subscribes to power changes, as the flag reaches clients through
			// replication.
			Connection->mOnHasPowerChanged.AddUObject( this, &AKRBuildablePowerPole::OnConnectionHasPowerChanged );
			SetHasPower( Connection->HasPower() );
		}
	}
	HideConnectionFeedback();
}

void AKRBuildablePowerPole::Dismantle_Implementation()
{
	Super::Dismantle_Implementation();
	// The pole may be dismantled while someone still looks at it.
	HideConnectionFeedback();
}

UKRPowerCircuit* AKRBuildablePowerPole::GetPowerCircuit() const { return mPowerConnections.IsEmpty() ? nullptr : mPowerConnections[ 0 ]->GetPowerCircuit(); }

void AKRBuildablePowerPole::SetHasPower( bool hasPower )
{
	if( mHasPower != hasPower )
	{
		mHasPower = hasPower;
		// A dormant actor does not send its changes, so it is woken for this one. The notify is
		// called by hand because the engine does not run it on the server.
		FlushNetDormancy();
		OnRep_HasPower();
	}
}

void AKRBuildablePowerPole::OnPowerConnectionChanged( UKRCircuitConnectionComponent* connection )
{
	SetHasPower( CastChecked<UKRPowerConnectionComponent>( connection )->HasPower() );
	MarkConnectionsDirty();
}

void AKRBuildablePowerPole::MarkConnectionsDirty()
{
	if( HasAuthority() )
	{
		ForceNetUpdate();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Connection feedback

void AKRBuildablePowerPole::StartIsLookedAtForConnection( AKRCharacterPlayer* byCharacter, UKRCircuitConnectionComponent* overlappingConnection )
{
	Super::StartIsLookedAtForConnection( byCharacter, overlappingConnection );
	ShowConnectionFeedback( overlappingConnection );
}

void AKRBuildablePowerPole::StopIsLookedAtForConnection( AKRCharacterPlayer* byCharacter )
{
	Super::StopIsLookedAtForConnection( byCharacter );
	HideConnectionFeedback();
}

void AKRBuildablePowerPole::ShowConnectionFeedback( UKRCircuitConnectionComponent* connection )
{
	// Looking from one connection straight to another replaces the old widget, and a null
	// connection just removes it.
	HideConnectionFeedback();
	if( !connection )
	{
		return;
	}

	// A destroyed component keeps its name until it is collected.
	FName Name( TEXT( "ConnectionWidget" ) );
	// NewObject with a name in use would collide with the old object. The null class makes an
	// object of any class count as a match.
	if( StaticFindObjectFast( nullptr, this, Name ) )
	{
		Name = MakeUniqueObjectName( this, UWidgetComponent::StaticClass(), Name );
	}
	mConnectionsWidgetComponent = NewObject<UWidgetComponent>( this, Name );
	mConnectionsWidgetComponent->AttachToComponent( RootComponent, FAttachmentTransformRules::KeepRelativeTransform );
	mConnectionsWidgetComponent->SetWorldLocation( connection->GetComponentLocation() + FVector( 0.0, 0.0, ConnectionFeedbackHeight ) );
	mConnectionsWidgetComponent->RegisterComponent();

	if( mConnectionWidgetClass && mConnectionWidgetClass->IsChildOf( UKRPoleConnectionsWidget::StaticClass() ) )
	{
		if( UKRPoleConnectionsWidget* const Widget = CreateWidget<UKRPoleConnectionsWidget>( GetWorld(), mConnectionWidgetClass ) )
		{
			// The widget knows its connection before the component takes it over.
			Widget->SetConnection( connection );
			mConnectionsWidgetComponent->SetWidget( Widget );
		}
	}
	mConnectionsWidgetComponent->SetVisibility( true );
}

void AKRBuildablePowerPole::HideConnectionFeedback()
{
	if( mConnectionsWidgetComponent )
	{
		mConnectionsWidgetComponent->SetVisibility( false );
		mConnectionsWidgetComponent->DestroyComponent();
		// Clearing the pointer makes a repeated call harmless, and several paths end here whether
		// or not a widget is shown.
		mConnectionsWidgetComponent = nullptr;
	}
}
