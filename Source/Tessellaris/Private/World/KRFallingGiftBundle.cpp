/*
 * Drops a gift from the sky, lands it and hands its reward to the player who takes it. On the
 * server, BeginPlay draws a reward and looks for the landing height, then SetIsFalling starts the
 * tick, which lowers the gift until it hits something or reaches that height. Clients run the same
 * fall and are drawn towards the movement the server sends. PickupByPlayer can also end the fall;
 * on the server it gives the reward, marks the gift as taken and starts the countdown to its
 * removal. The falling and picked-up states act through OnRep functions, which the server calls
 * itself.
 */
#include "World/KRFallingGiftBundle.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Progression/KRUnlock.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/KROutlineComponent.h"
#include "World/KRGiftDraw.h"
#include "World/KRGiftRainSpawner.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFallingGiftBundle )

// Seconds the hidden gift lives on after the pickup, so that the multicast and the replicated flag
// still find an actor on the clients.
static constexpr float GiftLifeSpanAfterPickup = 5.f;
// Length of the downward sweep in world units. Ground further below than this counts as no ground.
static constexpr double LongestGiftFall = 100000.0;

AKRFallingGiftBundle::AKRFallingGiftBundle()
{
	PrimaryActorTick.bCanEverTick = true;
	// OnRep_IsFalling turns the tick on and off, so a resting gift costs no tick.
	PrimaryActorTick.bStartWithTickEnabled = false;
	bReplicates = true;
	SetReplicateMovement( true );

	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Movable );
	mMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "Mesh" ) );
	mMeshComponent->SetupAttachment( RootComponent );
	mMeshComponent->SetMobility( EComponentMobility::Movable );
	mMeshComponent->SetCollisionResponseToChannel( ECC_Pawn, ECR_Ignore );
	// Trucks drive through gifts too. Their wheels look for the ground in the channel of dynamic objects.
	mMeshComponent->SetCollisionResponseToChannel( ECC_Vehicle, ECR_Ignore );
	mMeshComponent->SetCollisionResponseToChannel( ECC_WorldDynamic, ECR_Ignore );
	mMeshComponent->SetCachedMaxDrawDistance( 10000.f );
}

void AKRFallingGiftBundle::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRFallingGiftBundle, mIsFalling );
	DOREPLIFETIME( AKRFallingGiftBundle, mCachedExpectedLandingZ );
	DOREPLIFETIME( AKRFallingGiftBundle, mSelectedRandomRewardIndex );
	DOREPLIFETIME( AKRFallingGiftBundle, mWasPickedUp );
	DOREPLIFETIME( AKRFallingGiftBundle, mFlipRotationDirection );
	DOREPLIFETIME( AKRFallingGiftBundle, mHasLanded );
}

void AKRFallingGiftBundle::BeginPlay()
{
	Super::BeginPlay();
	SelectNewRandomReward();
	if( HasAuthority() )
	{
		// Truncation makes this an even choice: a draw of 0.3 gives 0.6, then 0 and false; 0.7
		// gives 1.4, then 1 and true.
		mFlipRotationDirection = FMath::TruncToInt32( 2.f * FMath::FRand() ) > 0;
		CacheExpectedLandingZ();
	}
	else
	{
		// Gives the tick a target to pull towards until the first movement arrives from the
		// server.
		mInterpolationTargetLocation = GetActorLocation();
		mInterpolationTargetRotation = GetActorRotation();
	}

	// A client can begin play when the landing has already been replicated. Such a gift must not
	// start to fall again.
	if( mHasLanded )
	{
		RemoveParachute();
	}
	else
	{
		SetIsFalling( true );
	}
}

void AKRFallingGiftBundle::GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) { checkNoEntry(); }

// ---------------------------------------------------------------------------------------------------------------------
// The fall

void AKRFallingGiftBundle::CacheExpectedLandingZ()
{
	// Sweeps a sphere down from the centre of the mesh bounds. Its radius is the half diagonal of
	// the box, so the sphere encloses the box however the gift turns: an extent of 30, 40, 0 gives
	// a radius of 50. Without a mesh the radius is 0 and no sweep is made.
	const UStaticMesh* const Mesh = IsValid( mMeshComponent ) ? mMeshComponent->GetStaticMesh() : nullptr;
	const FBox Bounds = Mesh ? Mesh->GetBoundingBox() : FBox( ForceInit );
	const float Radius = Bounds.IsValid ? static_cast<float>( Bounds.GetExtent().Size() ) : 0.f;

	FHitResult Hit;
	const FVector Start = GetActorLocation() + GetActorQuat().RotateVector( Bounds.GetCenter() );
	if( Radius > UE_SMALL_NUMBER
		&& GetWorld()->SweepSingleByObjectType( Hit, Start, Start + FVector::DownVector * LongestGiftFall, FQuat::Identity,
			FCollisionObjectQueryParams( ECC_WorldStatic ), FCollisionShape::MakeSphere( Radius ), FCollisionQueryParams( NAME_None, false, this ) ) )
	{
		// Height of the touched point, not of the sphere's centre. Tick compares it with the
		// actor's origin. When nothing is hit, the old value stays.
		mCachedExpectedLandingZ = static_cast<float>( Hit.ImpactPoint.Z );
		return;
	}
	// Near the edge of the map, some gifts fall where there is no ground.
	UE_LOG( LogGame, Log, TEXT( "AKRFallingGiftBundle::CacheExpectedLandingZ: Could not cache expected landing Z value" ) );
}

void AKRFallingGiftBundle::SetIsFalling( bool isFalling )
{
	if( isFalling == mIsFalling )
	{
		return;
	}
	// With no speed the gift would tick without ever coming down, so the state is left unchanged.
	if( isFalling && mFallingSpeed <= 0.f )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRFallingGiftBundle::SetIsFalling - Trying to enable falling but falling speed is less than or equal to zero." ) );
		return;
	}
	mIsFalling = isFalling;
	// Replication calls this only on clients, so the side that changes the flag has to call it
	// itself.
	OnRep_IsFalling();
}

void AKRFallingGiftBundle::OnRep_IsFalling()
{
	// Mobility changes before the events run, so OnBeginFalling already finds a gift that can
	// move.
	SetMobility( mIsFalling ? EComponentMobility::Movable : EComponentMobility::Static );
	if( mIsFalling )
	{
		OnBeginFalling();
	}
	else
	{
		if( !HasAuthority() )
		{
			// The client's own fall is only an estimate. When it ends, the gift jumps to the last
			// place received from the server.
			PlaceAtInterpolationTarget();
		}
		OnStopFalling();
	}
	SetActorTickEnabled( mIsFalling );
}

void AKRFallingGiftBundle::SetMobility( EComponentMobility::Type mobility )
{
	RootComponent->SetMobility( mobility );
	mMeshComponent->SetMobility( mobility );
}

void AKRFallingGiftBundle::PlaceAtInterpolationTarget()
{
	SetMobility( EComponentMobility::Movable ); // A static component cannot be moved.
	SetActorLocationAndRotation( mInterpolationTargetLocation, mInterpolationTargetRotation );
	SetMobility( EComponentMobility::Static );
}

// Stores the received movement as a target instead of applying it, so a falling gift glides there
// in Tick and does not jump with each update. An update that matches the present place is skipped,
// except at the moment of creation.
void AKRFallingGiftBundle::PostNetReceiveLocationAndRotation()
{
	const FVector Location = GetReplicatedMovement().Location;
	const FRotator Rotation = GetReplicatedMovement().Rotation;
	if( Location == GetActorLocation() && Rotation == GetActorRotation() && GetGameTimeSinceCreation() > 0.f )
	{
		return;
	}
	mInterpolationTargetLocation = Location;
	mInterpolationTargetRotation = Rotation;
	if( HasActorBegunPlay() && !mIsFalling )
	{
		PlaceAtInterpolationTarget(); // The gift has landed here first, and no tick will pull it on.
	}
}

void AKRFallingGiftBundle::PullTowardsInterpolationTarget( float deltaTime )
{
	const FVector Location = GetActorLocation();
	const FVector ToTarget = mInterpolationTargetLocation - Location;
	// The share of the way covered grows with the distance, so large errors close fast and small
	// ones softly. At 200 units and 0.05 seconds it is 200 / 100 * 0.05 = 0.1, a step of 20 units.
	// The cap at 1 keeps a long frame from overshooting the target.
	const double LocationAlpha = FMath::Min( ToTarget.Size() / 100.0 * deltaTime, 1.0 );

	const FRotator Rotation = GetActorRotation();
	const double RotationAlpha = FMath::Min( 2.0 * deltaTime, 1.0 );
	// Normalizing takes the short way round: from a yaw of 170 to -170 the difference of -340
	// becomes 20.
	SetActorLocationAndRotation( Location + ToTarget * LocationAlpha, Rotation + ( mInterpolationTargetRotation - Rotation ).GetNormalized() * RotationAlpha );
}

void AKRFallingGiftBundle::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( !HasAuthority() )
	{
		// The pull comes before the client's own step, so the landing test below sees the
		// corrected height.
		PullTowardsInterpolationTarget( deltaTime );
	}
	const float Distance = mFallingSpeed * deltaTime;
	const float Turn = mFallingRotationSpeed * deltaTime;
	// Either movement alone is enough to go on. Only a frame with neither a noticeable drop nor a
	// noticeable turn is skipped.
	if( !mIsFalling || ( Distance <= UE_KINDA_SMALL_NUMBER && Turn <= UE_KINDA_SMALL_NUMBER ) )
	{
		return;
	}

	// The mesh has the shape that can hit something, so it moves first and takes the actor along.
	const FTransform MeshInActor = mMeshComponent->GetRelativeTransform();
	FRotator Rotation = mMeshComponent->GetComponentRotation();
	Rotation.Yaw += mFlipRotationDirection ? -Turn : Turn;
	FHitResult Hit;
	// The sweep stops the mesh at the first blocking hit and reports it in Hit.
	mMeshComponent->MoveComponent( FVector::DownVector * Distance, Rotation, true, &Hit );
	// The world transform of the mesh is its relative transform times that of the actor, so
	// multiplying by the inverse gives the actor's. Moving the actor also moves the attached mesh,
	// which is why the next line must restore the old relative transform; otherwise the step would
	// count twice.
	SetActorTransform( MeshInActor.Inverse() * mMeshComponent->GetComponentTransform() );
	mMeshComponent->SetRelativeTransform( MeshInActor );

	// The cached height ends the fall even when the mesh hits nothing: with a landing height of
	// 120, an actor at 119.5 has landed.
	if( Hit.bBlockingHit || mCachedExpectedLandingZ >= GetActorLocation().Z )
	{
		HandleLanding( Hit );
	}
}

void AKRFallingGiftBundle::HandleLanding( const FHitResult& hitResult )
{
	// The flag is set before the event and lets OnLanded run once from here. SetIsFalling follows,
	// so OnLanded comes before OnStopFalling.
	if( !mHasLanded )
	{
		mHasLanded = true;
		OnLanded();
	}
	SetIsFalling( false );
}

void AKRFallingGiftBundle::OnRep_HasLanded()
{
	if( mHasLanded )
	{
		OnLanded();
	}
}

void AKRFallingGiftBundle::OnBeginFalling_Implementation() {}
void AKRFallingGiftBundle::OnStopFalling_Implementation() {}
void AKRFallingGiftBundle::OnLanded_Implementation() {}
void AKRFallingGiftBundle::OnGainedSignificance_Implementation() {}
void AKRFallingGiftBundle::OnLostSignificance_Implementation() {}

// ---------------------------------------------------------------------------------------------------------------------
// The reward

void AKRFallingGiftBundle::SelectNewRandomReward()
{
	// Only the server draws. Clients receive the index and look it up in their own pool, so the
	// pool must have the same order on both sides.
	if( !HasAuthority() )
	{
		return;
	}
	TArray<int32> Candidates;
	for( int32 Index = 0; Index < mRandomRewardPool.Num(); ++Index )
	{
		const FKRRandomGiftReward& Reward = mRandomRewardPool[ Index ];
		// An entry needs a positive weight and something to give. Candidates holds pool indices,
		// not positions among the candidates: with weights 5, 0 and 10 on filled entries it
		// becomes 0 and 2.
		if( ( !Reward.mUnlocks.IsEmpty() || !Reward.mItemsToGive.IsEmpty() ) && Reward.SelectionChanceWeight > 0 )
		{
			Candidates.Add( Index );
		}
	}
	const auto GetWeight = [ this ]( int32 index ) { return mRandomRewardPool[ index ].SelectionChanceWeight; };
	// -1 is never a valid index, so GetSelectedReward then returns null.
	mSelectedRandomRewardIndex = Candidates.IsEmpty() ? -1 : KRGiftDraw::DrawByWeight( Candidates, GetWeight );
}

const FKRRandomGiftReward* AKRFallingGiftBundle::GetSelectedReward() const
{
	return mRandomRewardPool.IsValidIndex( mSelectedRandomRewardIndex ) ? &mRandomRewardPool[ mSelectedRandomRewardIndex ] : nullptr;
}

void AKRFallingGiftBundle::OnRep_SelectedRandomRewardIndex()
{
	UE_CLOG( !GetSelectedReward(), LogGame, Error,
		TEXT(
			"AKRFallingGiftBundle::SelectNewRandomReward - Gift Bundle \"%s\" ended up with invalid reward. Make sure Reward Pool isn't empty, contains valid rewards, and at least one reward has a 100 percent chance of being selected." ),
		*GetName() );
}

bool AKRFallingGiftBundle::CanBePickedUp( AKRCharacterPlayer* byCharacter ) const
{
	if( !IsValid( byCharacter ) )
	{
		return false;
	}
	const FKRRandomGiftReward* const Reward = GetSelectedReward();
	const UKRInventoryComponent* const Inventory = byCharacter->GetInventory();
	// A gift without a reward or without items needs no space and can be taken. If there are
	// items, a character without an inventory is refused.
	return !Reward || Reward->mItemsToGive.IsEmpty() || ( Inventory && Inventory->HasEnoughSpaceForStacks( Reward->mItemsToGive ) );
}

bool AKRFallingGiftBundle::GiveReward( const FKRRandomGiftReward& reward, AKRCharacterPlayer& player )
{
	UKRInventoryComponent* const Inventory = player.GetInventory();
	if( Inventory && !reward.mItemsToGive.IsEmpty() )
	{
		// Space for all items is tested before anything is given. A refusal therefore leaves
		// neither part of the items nor the unlocks with the player, and the gift can be tried
		// again later.
		if( !Inventory->HasEnoughSpaceForStacks( reward.mItemsToGive ) )
		{
			return false;
		}
		for( const FInventoryStack& Stack : reward.mItemsToGive )
		{
			UE_CLOG( Inventory->AddStack( Stack ) < Stack.NumItems, LogGame, Warning,
				TEXT( "AKRFallingGiftBundle::PickupByPlayer - Could not add entire reward item stack to player inventory." ) );
		}
		if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
		{
			Statistics->Stat_ItemsPickedUp( reward.mItemsToGive, player.GetPlayerState<AKRPlayerState>() );
		}
	}
	if( AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		for( UKRUnlock* const Unlock : reward.mUnlocks )
		{
			if( IsValid( Unlock ) )
			{
				Unlock->Unlock( UnlockSubsystem );
			}
		}
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Picking the gift up

void AKRFallingGiftBundle::PickupByPlayer( AKRCharacterPlayer* player )
{
	// The flag stops a second pickup during the seconds in which the taken gift still exists.
	if( mWasPickedUp || !IsValid( player ) )
	{
		return;
	}
	player->OnPickUpItem();
	const FKRRandomGiftReward* const Reward = GetSelectedReward();
	// Clients go no further than the character's reaction above. On the server, a reward that does
	// not fit leaves the gift in place, while a gift without any reward is still used up.
	if( !HasAuthority() || ( Reward && !GiveReward( *Reward, *player ) ) )
	{
		return;
	}
	// Set only after the reward was given, or a full inventory would cost the player the gift.
	mWasPickedUp = true;
	OnRep_WasPickedUp();
	// A gift can be taken in mid-air; this ends its tick without marking it as landed.
	SetIsFalling( false );
	Multicast_PickedUpByPlayer( player );
	SetLifeSpan( GiftLifeSpanAfterPickup );
}

void AKRFallingGiftBundle::OnRep_WasPickedUp()
{
	SetActorEnableCollision( !mWasPickedUp );
	SetActorHiddenInGame( mWasPickedUp );
	for( UKRColoredInstanceMeshProxy* const Proxy : TInlineComponentArray<UKRColoredInstanceMeshProxy*>( this ) )
	{
		// The second argument passes the hidden state on to the children of the proxy.
		Proxy->SetHiddenInGame( mWasPickedUp, true );
	}
}

void AKRFallingGiftBundle::Multicast_PickedUpByPlayer_Implementation( AKRCharacterPlayer* player ) { OnPickup( player ); }

void AKRFallingGiftBundle::OnPickup_Implementation( AKRCharacterPlayer* player )
{
	// The multicast reaches other players too, but only the machine that controls the one who took
	// the gift plays the sound.
	if( IsValid( player ) && player->IsLocallyControlled() && IsValid( mPickupAudioEvent ) )
	{
		UAkGameplayStatics::PostEvent( mPickupAudioEvent, this );
	}
}

void AKRFallingGiftBundle::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// A null character yields no space, and so the full inventory state.
	const bool HasSpace = CanBePickedUp( byCharacter );
	out_useState.SetUseState( HasSpace ? UKRUseState_Valid::StaticClass() : UKRUseState_FullInventory::StaticClass() );
	if( UKROutlineComponent* const Outline = byCharacter ? byCharacter->GetOutline() : nullptr )
	{
		Outline->ShowOutline( this, HasSpace ? EOutlineColor::OC_USABLE : EOutlineColor::OC_RED, true, false );
	}
}

void AKRFallingGiftBundle::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( UKROutlineComponent* const Outline = byCharacter ? byCharacter->GetOutline() : nullptr )
	{
		Outline->HideOutline( this );
	}
}

FText AKRFallingGiftBundle::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	// Compares the exact class, so each other state, including an unset one, shows the text about
	// missing space.
	if( state.State != UKRUseState_Valid::StaticClass() )
	{
		return FText::Format( LOCTABLE( "Messages_UI", "Warnings/NoSpaceForGiftBundle/Pattern" ), mGiftBundleName );
	}
	return FText::Format( LOCTABLE( "General_UI", "Shared/GiftBundle/LookAtDescription/PickUp/Pattern" ), KRUseKey::GetName( byCharacter ), mGiftBundleName );
}
