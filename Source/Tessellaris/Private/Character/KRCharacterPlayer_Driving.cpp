#include "Character/KRCharacterPlayer.h"

#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "DamageTypes/KRDotReceiverComponent.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "WheeledVehicles/KRDriveablePawn.h"

void AKRCharacterPlayer::StartDriving( AKRDriveablePawn* vehicle )
{
	mDrivenVehicle = mSavedDrivenVehicle = vehicle;
	mSeat = vehicle;
	ForceNetUpdate();
	SetBestUsableActor( nullptr );
	TriggerBestUsableActorDelegate();
	UpdateHUDCrosshair();

	vehicle->AttachDriver( this );
	if( HasAuthority() )
	{
		SetFloorIsLavaTimerActive( false );
		mDOTReceiverComponent->ClearAllDOTs();
	}
	UpdatePlayerStatus();
	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		Primitive->DestroyPhysicsState();
	}
}

void AKRCharacterPlayer::StopDriving( AKRDriveablePawn* vehicle )
{
	mDrivenVehicle = mSavedDrivenVehicle = nullptr;
	mSeat.Reset();

	// A client may get the controller back only after this call. PawnClientRestart chooses the camera mode then.
	if( IsLocallyControlled() )
	{
		TransitionToCameraMode( ECameraMode::ECM_FirstPerson );
	}
	UpdatePlayerVisibility();
	if( !HasAuthority() && IsValid( vehicle ) )
	{
		vehicle->PlaceAtExit( *this );
	}

	GetCapsuleComponent()->SetCollisionEnabled( ECollisionEnabled::QueryAndPhysics );
	DetachFromActor( FDetachmentTransformRules::KeepWorldTransform );
	GetCharacterMovement()->SetDefaultMovementMode();
	if( vehicle )
	{
		mMesh3P->RemoveTickPrerequisiteActor( vehicle );
	}
	SetActorRotation( FRotator::ZeroRotator );

	for( AKREquipment* const Equipment : GetActiveEquipments() )
	{
		if( IsValid( Equipment ) )
		{
			Equipment->DisableEquipment();
		}
	}
	mWaitingClientAttachDrivable = nullptr; // Otherwise a body that begins play late on a client would take the seat again.
	TriggerBestUsableActorDelegate();
	UpdatePlayerStatus();
	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		Primitive->CreatePhysicsState();
	}
}

void AKRCharacterPlayer::ResumeDriving()
{
	if( IsOnServer() && IsValid( mSavedDrivenVehicle ) )
	{
		mSavedDrivenVehicle->DriverEnter( this );
	}
	else if( !IsOnServer() && IsValid( mWaitingClientAttachDrivable ) )
	{
		StartDriving( mWaitingClientAttachDrivable );
	}
}

void AKRCharacterPlayer::OnRep_DrivenVehicle( AKRDriveablePawn* previousVehicle )
{
	// A body that has gone limp has left its seat already. A vehicle that was destroyed here first reads as null, but its driver must still get up.
	AKRDriveablePawn* const Vehicle = mDrivenVehicle;
	if( mSeat && ( !Vehicle || *mSeat != Vehicle ) )
	{
		StopDriving( previousVehicle );
		if( mIsRagdolled )
		{
			// A client that has lost packets may not have heard that he got up before he sat down. It then hears of no change when he goes limp again.
			OnRep_IsRagdolled();
		}
	}
	if( Vehicle && !mSeat )
	{
		StartDriving( Vehicle );
	}
}
