/*
 * Runs a sliding door whose leaf is drawn through custom data floats on the mesh. The authority
 * picks mDoorState from the door's configuration and the pawns in its trigger, and replicates
 * both. Authority and clients alike then pass each new state through OnRep_DoorState, which moves
 * the leaf or puts it to rest and updates the collision. A movement is a looping timer that shifts
 * mOpenAmount between 0 and 100 until it reaches an end, where the authority alone turns Opening
 * into Open or Closing into Closed.
 */
#include "Buildables/KRBuildableDoor.h"

#include "Buildables/KRTriggerBoxTemplate.h"
#include "GameFramework/Pawn.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableDoor )

static constexpr float DoorFullyOpen = 100.f;

AKRBuildableDoor::AKRBuildableDoor( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mManagedByLightweightBuildableSubsystem = false;
}

void AKRBuildableDoor::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );

	FDoRepLifetimeParams Pushed;
	// With push-based replication a write to these two properties is sent only once it is marked
	// dirty, so new code that changes either must do so too, as SetDoorState and OnUse do.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableDoor, mDoorState, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( AKRBuildableDoor, mDoorConfiguration, Pushed );
}

void AKRBuildableDoor::BeginPlay()
{
	Super::BeginPlay();
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	SetDoorLightFeedbackState( mDoorConfiguration );
	UpdateDoorCollision();
	// A door that starts out Open with another open amount jumps to 100 here, without a movement.
	RestLeaf();

	// A door that was saved on its way has lost its timer. Without a new one, a locked door would never become solid.
	if( HasAuthority() && ( mDoorState == EDoorState::DS_Opening || mDoorState == EDoorState::DS_Closing ) )
	{
		OnRep_DoorState();
	}
}

void AKRBuildableDoor::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
}

void AKRBuildableDoor::GainedSignificance_Implementation() { AcquireDecoratorForLocalPlayer(); }

void AKRBuildableDoor::LostSignificance_Implementation() { ReleaseDecoratorForLocalPlayer(); }

void AKRBuildableDoor::ConfigureDynamicDecoratorComponent( USceneComponent* component )
{
	if( UKRTriggerBoxTemplate* const Trigger = Cast<UKRTriggerBoxTemplate>( component ) )
	{
		// The handlers are bound first, because changing the responses reports the pawns that are inside already.
		Trigger->OnComponentBeginOverlap.AddUniqueDynamic( this, &AKRBuildableDoor::OnOverlapBegin );
		Trigger->OnComponentEndOverlap.AddUniqueDynamic( this, &AKRBuildableDoor::OnEndOverlap );
		// Everything is ignored first, so only pawns and vehicles are left to overlap. Of those,
		// the handlers count just the actors that are an APawn.
		Trigger->SetCollisionResponseToAllChannels( ECR_Ignore );
		Trigger->SetCollisionResponseToChannel( ECC_Pawn, ECR_Overlap );
		Trigger->SetCollisionResponseToChannel( ECC_Vehicle, ECR_Overlap );
	}
}

void AKRBuildableDoor::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// A lockable door cycles Auto, Closed, Open, Auto. One that cannot be locked skips Closed and
	// switches between Auto and Open.
	switch( mDoorConfiguration )
	{
	case EDoorConfiguration::DC_Auto: mDoorConfiguration = mCanBeLocked ? EDoorConfiguration::DC_Closed : EDoorConfiguration::DC_Open; break;
	case EDoorConfiguration::DC_Closed: mDoorConfiguration = EDoorConfiguration::DC_Open; break;
	default: mDoorConfiguration = EDoorConfiguration::DC_Auto; break;
	}
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableDoor, mDoorConfiguration, this );
	// The engine calls a C++ RepNotify on clients only, so the authority has to run it by hand.
	OnRep_DoorConfiguration();
	FlushNetDormancy();
}

void AKRBuildableDoor::OnRep_DoorConfiguration()
{
	if( HasAuthority() )
	{
		FitStateToConfiguration();
	}
	OnDoorConfigurationChanged( mDoorConfiguration );
	SetDoorLightFeedbackState( mDoorConfiguration );
}

// Starts the movement a new configuration asks for. A door that is open when it becomes Auto is
// left alone and closes when the last pawn leaves the trigger.
void AKRBuildableDoor::FitStateToConfiguration()
{
	const bool IsOpenOrOpening = mDoorState == EDoorState::DS_Open || mDoorState == EDoorState::DS_Opening;
	if( mDoorConfiguration == EDoorConfiguration::DC_Auto && mDoorState == EDoorState::DS_Closed )
	{
		// With nobody in the trigger this gives Closing although the leaf is already at 0. The
		// first Update then stays at 0 and ends the movement in Closed.
		SetDoorState( CanClose() ? EDoorState::DS_Closing : EDoorState::DS_Opening );
	}
	else if( mDoorConfiguration == EDoorConfiguration::DC_Open && !IsOpenOrOpening )
	{
		SetDoorState( EDoorState::DS_Opening );
	}
	else if( mDoorConfiguration == EDoorConfiguration::DC_Closed && mCanBeLocked && IsOpenOrOpening )
	{
		SetDoorState( EDoorState::DS_Closing );
	}
}

bool AKRBuildableDoor::CanClose_Implementation() const { return mActiveOverlaps.IsEmpty(); }

void AKRBuildableDoor::OnOverlapBegin( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex,
	bool fromSweep, const FHitResult& sweepResult )
{
	APawn* const Pawn = Cast<APawn>( otherActor );
	if( !Pawn )
	{
		return;
	}
	// A pawn is listed once, however many of its components enter. Clients keep the list too, but
	// only the authority acts on it.
	mActiveOverlaps.AddUnique( Pawn );
	// A closing door passes this test as well, so a pawn that arrives late turns the leaf round.
	if( HasAuthority() && mDoorConfiguration == EDoorConfiguration::DC_Auto && mDoorState != EDoorState::DS_Opening )
	{
		SetDoorState( EDoorState::DS_Opening );
	}
}

void AKRBuildableDoor::OnEndOverlap( UPrimitiveComponent* overlappedComponent, AActor* otherActor, UPrimitiveComponent* otherComp, int32 otherBodyIndex )
{
	APawn* const Pawn = Cast<APawn>( otherActor );
	if( !Pawn )
	{
		return;
	}
	// The pawn has to be off the list before CanClose is asked, or the last one to leave would
	// hold the door open.
	mActiveOverlaps.Remove( Pawn );
	if( CanClose() && HasAuthority() && mDoorConfiguration == EDoorConfiguration::DC_Auto && mDoorState != EDoorState::DS_Closing )
	{
		SetDoorState( EDoorState::DS_Closing );
	}
}

void AKRBuildableDoor::SetDoorState( EDoorState state )
{
	mDoorState = state;
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildableDoor, mDoorState, this );
	OnRep_DoorState();
	FlushNetDormancy();
}

void AKRBuildableDoor::OnRep_DoorState()
{
	// The leaf is settled before the state is reported, so listeners get 0 or 100 as the open
	// amount, unless a movement towards that end is still running.
	RestLeaf();
	switch( mDoorState )
	{
	case EDoorState::DS_Opening: BeginOpening(); break;
	case EDoorState::DS_Closing: BeginClosing(); break;
	default: FinishedMoving( mDoorState == EDoorState::DS_Closed ); break;
	}
	UpdateDoorCollision();
}

// Goes by the state and not by the leaf: a door that is opening or closing counts as open, and
// becomes solid only on Closed.
void AKRBuildableDoor::UpdateDoorCollision()
{
	if( mMeshComponentProxy )
	{
		const ECollisionEnabled::Type WhileOpen = mCanBeLocked ? ECollisionEnabled::NoCollision : ECollisionEnabled::QueryOnly;
		mMeshComponentProxy->SetCollisionEnabled( mDoorState == EDoorState::DS_Closed ? ECollisionEnabled::QueryAndPhysics : WhileOpen );
	}
}

void AKRBuildableDoor::BeginMoving( bool opening )
{
	const EDoorState NewState = opening ? EDoorState::DS_Opening : EDoorState::DS_Closing;
	// A running timer means the leaf turns round halfway. A door at 40 that was opening reports
	// Opening to Closing and counts down from 40, without a call to OnBeginClosing.
	if( GetWorldTimerManager().IsTimerActive( mMoveTimerHandle ) )
	{
		OnMovementStateChanged( opening ? EDoorState::DS_Closing : EDoorState::DS_Opening, NewState, mOpenAmount );
	}
	else if( opening )
	{
		OnMovementStateChanged( EDoorState::DS_Closed, NewState, mOpenAmount );
		OnBeginOpening();
	}
	else
	{
		OnMovementStateChanged( EDoorState::DS_Open, NewState, mOpenAmount );
		OnBeginClosing();
	}

	mIsOpening = opening;
	// Setting a timer on a handle in use replaces the old one, so a reversal never leaves two
	// timers moving the leaf.
	GetWorldTimerManager().SetTimer( mMoveTimerHandle, this, &AKRBuildableDoor::Update, mAnimationRate, true );
}

void AKRBuildableDoor::Update()
{
	const float Step = mAnimationRate * mMovementRate;
	// The clamp returns the exact bound, which makes the float comparison below reliable. With a
	// rate of 0.02 and a speed of 200 the step is 4, and 98 goes to 100 rather than 102.
	SetOpenAmount( FMath::Clamp( mOpenAmount + ( mIsOpening ? Step : -Step ), 0.f, DoorFullyOpen ) );
	if( mOpenAmount != ( mIsOpening ? DoorFullyOpen : 0.f ) )
	{
		return;
	}
	// Cleared before the state is set, so a movement that begins during that call keeps its timer.
	GetWorldTimerManager().ClearTimer( mMoveTimerHandle );
	if( HasAuthority() )
	{
		SetDoorState( mIsOpening ? EDoorState::DS_Open : EDoorState::DS_Closed );
	}
	if( mIsOpening )
	{
		OnFinishedOpening();
	}
	else
	{
		OnFinishedClosing();
	}
}

void AKRBuildableDoor::SetOpenAmount( float openAmount )
{
	mOpenAmount = openAmount;
	const float Eased = float( UKismetMathLibrary::Ease( 0., 1., mOpenAmount / DoorFullyOpen, EasingFunction, BlendExp, Steps ) );
	// mOpenAmount itself stays linear and only the drawn value is eased, then cut to a whole
	// number. With linear easing, 62.5 is drawn as 62.
	SetDoorCustomData( OpenAmountDataIndex, FMath::TruncToFloat( Eased * DoorFullyOpen ) );
}

void AKRBuildableDoor::RestLeaf()
{
	const bool IsOpen = mDoorState == EDoorState::DS_Open;
	const float RestAmount = IsOpen ? DoorFullyOpen : 0.f;
	// On a client, Open may arrive while its own leaf is still at 80 and opening. That leaf may
	// finish; one that stands still or moves the other way is snapped to its end.
	const bool IsOnItsWay = GetWorldTimerManager().IsTimerActive( mMoveTimerHandle ) && mIsOpening == IsOpen;
	if( ( IsOpen || mDoorState == EDoorState::DS_Closed ) && !IsOnItsWay && mOpenAmount != RestAmount )
	{
		GetWorldTimerManager().ClearTimer( mMoveTimerHandle );
		SetOpenAmount( RestAmount );
	}
}

void AKRBuildableDoor::FinishedMoving( bool closed )
{
	// The previous state is derived from the end that was reached, so a leaf that was snapped also
	// reports a movement.
	OnMovementStateChanged( closed ? EDoorState::DS_Closing : EDoorState::DS_Opening, closed ? EDoorState::DS_Closed : EDoorState::DS_Open, mOpenAmount );
}

void AKRBuildableDoor::SetDoorLightFeedbackState( EDoorConfiguration configuration )
{
	SetDoorCustomData( LightDataIndex, configuration == EDoorConfiguration::DC_Closed ? 0.f : 1.f );
}

void AKRBuildableDoor::SetDoorCustomData( int32 index, float value )
{
	if( mMeshComponentProxy )
	{
		// Only the mesh has these floats. A customization ends before them, and so leaves them as they are, whether it is a paint or a preview.
		mMeshComponentProxy->SetCustomDataFloat( index, value );
	}
}
