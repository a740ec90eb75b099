/*
 * Moves the contents of a container to the central storage, with one successful upload per
 * interval. On the server, Factory_Tick advances mUploadTimer and posts the upload to the game
 * thread, where TryUploadItem pays for it by taking mTimeToUpload off the timer. The timer is also
 * the state: the value NotUploading marks an idle container. Both values are replicated, so a
 * client can work out the progress by itself.
 */
#include "Buildables/KRCentralStorageContainer.h"

#include "Inventory/KRCentralStorageSettings.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameThread.h"
#include "KRWhenReady.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRUnlockSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCentralStorageContainer )

void AKRCentralStorageContainer::BeginPlay()
{
	Super::BeginPlay();
	AddAsRepresentation();
	// Stands before the authority check, so clients register the container too. The rest is for
	// the server, and mCentralStorageSubsystem therefore stays unset here on a client.
	UKRWhenReady::Call( this, [ this ]( AKRCentralStorageSubsystem& centralStorage ) { centralStorage.AddCentralStorage( this ); } );
	if( !HasAuthority() )
	{
		return;
	}

	mCentralStorageSubsystem = AKRCentralStorageSubsystem::Get( GetWorld() );
	ensure( mCentralStorageSubsystem );
	// The default from the settings holds only until the unlock subsystem, if there is one,
	// supplies its own value just below.
	mTimeToUpload = GetDefault<UKRCentralStorageSettings>()->mDefaultTimeToUpload;
	if( AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		Unlocks->mOnCentralStorageUploadSpeedUnlocked.AddUniqueDynamic( this, &AKRCentralStorageContainer::UpdateTimeToUpload );
		UpdateTimeToUpload();
	}
}

void AKRCentralStorageContainer::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	RemoveAsRepresentation();
	if( AKRCentralStorageSubsystem* const CentralStorage = AKRCentralStorageSubsystem::Get( GetWorld() ) )
	{
		CentralStorage->RemoveCentralStorage( this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRCentralStorageContainer::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRCentralStorageContainer, mUploadTimer );
	DOREPLIFETIME( AKRCentralStorageContainer, mTimeToUpload );
}

void AKRCentralStorageContainer::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );

	// This runs before BeginPlay, so the upload time is still the class default.
	UpdateTimeToUpload();
	// An upload time that is now shorter must not release several uploads at once: a timer of 9
	// with an upload time of 4 becomes 4, which is one upload due instead of two.
	mUploadTimer = FMath::Min( mUploadTimer, mTimeToUpload );
}

void AKRCentralStorageContainer::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	if( !HasAuthority() )
	{
		return;
	}
	const bool WasUploading = IsUploadingToCentralStorage();
	AdvanceUpload( dt );
	// Only a start or a stop is pushed to clients, not each step of the timer.
	if( IsUploadingToCentralStorage() != WasUploading )
	{
		KRGameThread::Post( this, &AActor::FlushNetDormancy ); // Until a player opens its window, the container is dormant.
	}
}

void AKRCentralStorageContainer::AdvanceUpload( float dt )
{
	// Emptying the inventory discards the progress made so far.
	if( !mCentralStorageSubsystem || IsUploadInventoryEmpty() )
	{
		mUploadTimer = NotUploading;
		return;
	}
	if( !IsUploadingToCentralStorage() )
	{
		// Acceptance is checked only at the start. If the storage stops accepting items later,
		// TryUploadItem notices and ends the upload.
		if( !CanUploadItem() )
		{
			return;
		}
		mUploadTimer = 0.f;
	}

	mUploadTimer += dt;
	if( mUploadTimer >= mTimeToUpload )
	{
		// The timer is left as it is until the task runs, so further steps before that post again.
		KRGameThread::Post( this, &AKRCentralStorageContainer::TryUploadItem );
	}
}

void AKRCentralStorageContainer::TryUploadItem()
{
	// Every sub-step of a frame may have posted a task, and the earlier ones may have used up the time.
	if( !mCentralStorageSubsystem || mUploadTimer < mTimeToUpload )
	{
		return;
	}
	// Subtracting instead of resetting keeps the excess: with an upload time of 5, a timer of 5.2
	// goes on from 0.2.
	mUploadTimer -= mTimeToUpload;

	UKRInventoryComponent* const Inventory = GetStorageInventory();
	for( int32 Index = 0; Index < Inventory->GetSizeLinear(); ++Index )
	{
		if( mCentralStorageSubsystem->UploadItemFromInventoryToCentralStorage( Inventory, Index, Inventory->GetStackFromIndex( Index ).Item.ItemClass ) )
		{
			return;
		}
	}
	// No slot could be uploaded, so the container goes idle until CanUploadItem finds something.
	// Factory_Tick compares the state only around its own step and would miss this change, hence
	// the flush here.
	mUploadTimer = NotUploading;
	FlushNetDormancy();
}

bool AKRCentralStorageContainer::CanUploadItem() const
{
	// The member is set only on the server in BeginPlay, so elsewhere the subsystem is looked up.
	// Without one, the loop does not run and the answer is false.
	const AKRCentralStorageSubsystem* const CentralStorage = mCentralStorageSubsystem ? mCentralStorageSubsystem.Get()
																					  : AKRCentralStorageSubsystem::Get( GetWorld() );
	const UKRInventoryComponent* const Inventory = GetStorageInventory();
	for( int32 Index = 0; CentralStorage && Index < Inventory->GetSizeLinear(); ++Index )
	{
		const FInventoryStack& Stack = Inventory->GetStackFromIndex( Index );
		if( Stack.HasItems() && CentralStorage->CanUploadItemsToCentralStorage( Stack.Item.ItemClass ) )
		{
			return true;
		}
	}
	return false;
}

bool AKRCentralStorageContainer::IsUploadInventoryEmpty() const { return GetStorageInventory()->IsEmpty(); }

float AKRCentralStorageContainer::GetCentralStorageUploadProgress() const
{
	// Avoids a division by zero: with no upload time to speak of, the progress jumps from 0 to 1
	// once the timer has reached it.
	if( FMath::IsNearlyZero( mTimeToUpload ) )
	{
		return mTimeToUpload <= mUploadTimer ? 1.f : 0.f;
	}
	return mUploadTimer / mTimeToUpload;
}

void AKRCentralStorageContainer::UpdateTimeToUpload()
{
	if( const AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		mTimeToUpload = Unlocks->GetCentralStorageTimeToUpload();
		FlushNetDormancy();
	}
}
