/*
 * Connects a character to its health component, its ragdoll state and its possession. Health
 * events are bound before the components begin play and released after they end it. While the
 * character lives in the world, Tick either synchronizes the ragdoll or records the fall for the
 * landing effects. Possession reaches the server through PossessedBy and clients through
 * replication, and both paths meet in SetLocallyPossessed, which reports real changes only.
 */
#include "Character/KRCharacterBase.h"

#include "AkAudioEvent.h"
#include "Camera/CameraTypes.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRHealthComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "AI/KRNoise.h"
#include "Curves/CurveFloat.h"
#include "DamageTypes/KRDotReceiverComponent.h"
#include "GameFramework/Controller.h"
#include "Net/UnrealNetwork.h"
#include "Particles/ParticleSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCharacterBase )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRHitFeedbackType )

AKRCharacterBase::AKRCharacterBase( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
	, mFootstepDecalSize( { FVector( -20.0 ), FVector( 20.0 ) } )
{
	bReplicateUsingRegisteredSubObjectList = true;

	mHealthComponent = CreateDefaultSubobject<UKRHealthComponent>( TEXT( "HealthComponent" ) );
	mHealthComponent->SetNetAddressable();
	mDOTReceiverComponent = CreateDefaultSubobject<UKRDotReceiverComponent>( TEXT( "DotReceiverComponent" ) );

	FAdjustDamageDelegate Listener;
	// Bound by name, so AdjustDamage must remain a reflected function of that name.
	Listener.BindUFunction( this, TEXT( "AdjustDamage" ) );
	mHealthComponent->AddAdjustDamageListener( Listener );

	const UFunction* const AdjustEvent = GetClass()->FindFunctionByName( TEXT( "ReceivedAdjustDamage" ) );
	// The outer of a function is the class that defines it. If that is still this class, no
	// subclass overrides the event.
	mImplementsReceivedAdjustDamage = AdjustEvent && AdjustEvent->GetOuter() != AKRCharacterBase::StaticClass();
}

void AKRCharacterBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCharacterBase, mHealthComponent );
	DOREPLIFETIME( AKRCharacterBase, mIsRagdolled );
	DOREPLIFETIME( AKRCharacterBase, mRagdollMeshLoc );
	DOREPLIFETIME( AKRCharacterBase, mRagdollMeshVelocity );
	DOREPLIFETIME( AKRCharacterBase, mRagdollMeshAngularVelocity );
	DOREPLIFETIME( AKRCharacterBase, mIsPossessed );
	DOREPLIFETIME( AKRCharacterBase, mIsInGas );
}

// Asserts when reached, so a subclass on which this gets called has to override it.
void AKRCharacterBase::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) { checkNoEntry(); }

void AKRCharacterBase::BeginPlay()
{
	// All of this precedes the components' BeginPlay, in which a health component that is dead already announces its death.
	if( IsValid( mHealthComponent ) )
	{
		if( HasAuthority() )
		{
			mHealthComponent->SetIsReplicated( true );
		}
		mHealthComponent->DeathDelegate.AddUniqueDynamic( this, &AKRCharacterBase::Died );
		mHealthComponent->OnTakeAnyDamageDelegate.AddUniqueDynamic( this, &AKRCharacterBase::OnTakeDamage );
		mHealthComponent->OnTakePointDamageDelegate.AddUniqueDynamic( this, &AKRCharacterBase::OnTakePointDamage );
		mHealthComponent->OnTakeRadialDamageDelegate.AddUniqueDynamic( this, &AKRCharacterBase::OnTakeRadialDamage );
	}
	if( GetMesh3P() )
	{
		mMeshRelativeTransform = GetMesh3P()->GetRelativeTransform();
		AddDefaultClearance();
	}

	// Read before Super::BeginPlay so that only a ragdoll state that was already there is handled
	// below.
	const bool ArrivedAsRagdoll = mIsRagdolled;
	Super::BeginPlay();
	if( ArrivedAsRagdoll && !HasAuthority() )
	{
		// A client may receive the state before play begins, so the handler runs here once the
		// mesh transform and bindings are in place.
		OnRep_IsRagdolled();
	}
}

void AKRCharacterBase::AddDefaultClearance()
{
	// Clearance set up on the class wins; the mesh bounds serve only as a fallback.
	if( mClearanceData.IsEmpty() )
	{
		FKRClearanceData& Clearance = mClearanceData.AddDefaulted_GetRef();
		Clearance.Type = EClearanceType::CT_BlockEverything;
		Clearance.ClearanceBox = GetMesh3P()->GetLocalBounds().GetBox();
		Clearance.RelativeTransform = mMeshRelativeTransform;
	}
}

void AKRCharacterBase::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Comes before the unbinding, so health events raised while the components end play still
	// arrive.
	Super::EndPlay( endPlayReason );
	if( IsValid( mHealthComponent ) )
	{
		mHealthComponent->DeathDelegate.RemoveDynamic( this, &AKRCharacterBase::Died );
		mHealthComponent->OnTakeAnyDamageDelegate.RemoveDynamic( this, &AKRCharacterBase::OnTakeDamage );
		mHealthComponent->OnTakePointDamageDelegate.RemoveDynamic( this, &AKRCharacterBase::OnTakePointDamage );
		mHealthComponent->OnTakeRadialDamageDelegate.RemoveDynamic( this, &AKRCharacterBase::OnTakeRadialDamage );
	}
}

void AKRCharacterBase::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( mIsRagdolled && HasAuthority() )
	{
		UpdateGetUpTimer(); // The character may get up at once.
	}
	// Tested again instead of being joined with the check above, since the timer may just have
	// ended the ragdoll.
	if( mIsRagdolled )
	{
		SyncRagdoll();
	}
	else if( GetCharacterMovement() && GetCharacterMovement()->IsFalling() )
	{
		// Refreshed on each falling tick, so the speed from before the impact is still known after
		// landing has changed the velocity.
		mLastFallingVelocity = GetVelocity();
		mPendingLandEffects = true;
	}
}

void AKRCharacterBase::CalcCamera( float deltaTime, FMinimalViewInfo& out_result )
{
	// Keeps the field of view that the caller passed in, whatever the parent's calculation writes.
	const float FieldOfView = out_result.FOV;
	Super::CalcCamera( deltaTime, out_result );
	out_result.FOV = FieldOfView;
}

void AKRCharacterBase::LaunchCharacter( FVector launchVelocity, bool xyOverride, bool zOverride )
{
	const UKRCharacterMovementComponent* const Movement = Cast<UKRCharacterMovementComponent>( GetCharacterMovement() );
	// A launch is dropped without notice while flying or when the movement component is of another
	// class.
	if( Movement && Movement->MovementMode != MOVE_Flying )
	{
		Super::LaunchCharacter( launchVelocity, xyOverride, zOverride );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Possession

void AKRCharacterBase::PossessedBy( AController* newController )
{
	Super::PossessedBy( newController );
	SetOwner( newController );
	mIsPossessed = true;
	// On the server this holds only for a pawn controlled on that machine; a remote player's
	// client gets there through OnRep_IsPossessed.
	if( IsLocallyControlled() )
	{
		SetLocallyPossessed( true );
	}
}

void AKRCharacterBase::UnPossessed()
{
	Super::UnPossessed();
	mIsPossessed = false;
	SetLocallyPossessed( false );
}

void AKRCharacterBase::OnRep_IsPossessed()
{
	// A new body may arrive while the controller still has the old one, which would take the keys away from both when it goes. Then the restart that the
	// server calls for the new body makes it possessed.
	const bool HasOtherPawn = mIsPossessed && GetController() && GetController()->GetPawn() != this;
	// HasOtherPawn can only be true for a gain of possession, so it never holds back a loss.
	if( IsLocallyControlled() && !HasOtherPawn )
	{
		SetLocallyPossessed( mIsPossessed );
	}
}

void AKRCharacterBase::SetLocallyPossessed( bool isLocallyPossessed )
{
	// Several paths can report the same state, and this check keeps the callbacks from running
	// twice. The field is set first, so they already see the new value.
	if( mIsLocallyPossessed != isLocallyPossessed )
	{
		mIsLocallyPossessed = isLocallyPossessed;
		Native_OnLocallyPossessedChanged( isLocallyPossessed );
		OnLocallyPossessedChanged( isLocallyPossessed );
	}
}
