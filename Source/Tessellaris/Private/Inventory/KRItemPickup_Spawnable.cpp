/*
 * Gives a stack that lies in the world its body: a mesh, an outline, a pickup sound, a map marker
 * where the item asks for one, and the factory colours if it is equipment. BeginPlay derives all
 * this from mPickupItems, so whoever spawns a drop has to set the stack before spawning finishes.
 * EndPlay takes back what reaches beyond the actor, namely the marker and the colour binding.
 */
#include "Inventory/KRItemPickup_Spawnable.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickupMarker.h"
#include "Inventory/KRLooseItem.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Player/KRPlayerController.h"
#include "Resources/KRResourceSettings.h"
#include "UI/KRHUD.h"
#include "World/KRDropPod.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRItemPickup_Spawnable )

AKRItemPickup_Spawnable::AKRItemPickup_Spawnable()
{
	mMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "Mesh" ) );
	mMeshComponent->SetMobility( EComponentMobility::Stationary );
	mMeshComponent->SetCachedMaxDrawDistance( 10000.f );
	RootComponent = mMeshComponent;
}

void AKRItemPickup_Spawnable::BeginPlay()
{
	// Drops from CreateItemDropsInCylinder get their mesh here, since that path sets only the
	// stack.
	ConfigureMeshComponent( mPickupItems );
	Super::BeginPlay();

	if( mPlaySpawnEffect )
	{
		PlaySpawnEffect();
		// Cleared so that the effect belongs to one spawn only. CreateItemDropsInCylinder sets the
		// flag before it finishes spawning.
		mPlaySpawnEffect = false;
	}
	SetupPickupMarker();
	KRLooseItem::KeepWithinReach( *this );

	AKRBuildableSubsystem* const Buildables = IsEquipment() ? AKRBuildableSubsystem::Get( GetWorld() ) : nullptr;
	if( Buildables )
	{
		// The delegate reports only later changes, so the present colours are applied once by
		// hand.
		OnColorUpdated( 0 );
		Buildables->mOnColorIndexChanged.AddUniqueDynamic( this, &AKRItemPickup_Spawnable::OnColorUpdated );
	}
}

void AKRItemPickup_Spawnable::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// A world that is being torn down takes its actors along. The marker is destroyed by hand only
	// when the drop goes and the world stays.
	if( !GetWorld()->bIsTearingDown && IsValid( mPickupMarker ) )
	{
		mPickupMarker->Destroy();
		mPickupMarker = nullptr;
	}
	// An emptied drop no longer knows that it held equipment, so every drop unbinds.
	if( AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Buildables->mOnColorIndexChanged.RemoveDynamic( this, &AKRItemPickup_Spawnable::OnColorUpdated );
	}
}

void AKRItemPickup_Spawnable::SetupPickupMarker()
{
	const TSubclassOf<UKRItemDescriptor> ItemClass = mPickupItems.Item.ItemClass;
	// A marker that is already there, such as a loaded one, is kept, so a drop does not get a
	// second.
	if( !IsValid( mPickupMarker ) && ItemClass && UKRItemDescriptor::NeedsPickupMapMarker( ItemClass ) )
	{
		FActorSpawnParameters Parameters;
		Parameters.Owner = this;
		// The marker joins the drop's own level, so that the two are unloaded together.
		Parameters.OverrideLevel = GetLevel();
		mPickupMarker = GetWorld()->SpawnActor<AKRItemPickupMarker>( AKRItemPickupMarker::StaticClass(), GetActorTransform(), Parameters );
	}
	// A marker that was loaded needs this too: it does not save its item.
	if( IsValid( mPickupMarker ) )
	{
		mPickupMarker->SetOwner( this );
		mPickupMarker->SetItemDescriptor( ItemClass );
	}
}

void AKRItemPickup_Spawnable::ConfigureMeshComponent( const FInventoryStack& item )
{
	mMeshComponent->SetStaticMesh( UKRItemDescriptor::GetItemMesh( item.Item.ItemClass ) );
	ApplyMobility();
	// Pawns pass through a drop instead of bumping into it.
	mMeshComponent->SetCollisionResponseToChannel( ECC_Pawn, ECR_Ignore );
}

void AKRItemPickup_Spawnable::ApplyMobility() { mMeshComponent->SetMobility( GetCanMove() ? EComponentMobility::Movable : EComponentMobility::Static ); }

void AKRItemPickup_Spawnable::SetCanMove( bool canMove )
{
	if( canMove == mCanMove )
	{
		return;
	}
	mCanMove = canMove;

	// The component leaves the scene while its mobility changes, so that its render and physics
	// state is built anew for the new one. A component that was not registered before stays so,
	// and is left for spawning to register.
	const bool WasRegistered = mMeshComponent->IsRegistered();
	if( WasRegistered )
	{
		mMeshComponent->UnregisterComponent();
	}
	ApplyMobility();
	if( WasRegistered )
	{
		mMeshComponent->RegisterComponent();
	}
}

void AKRItemPickup_Spawnable::OnColorUpdated( int32 index )
{
	// Drops wear colour slot 0 only. A change of any other slot leaves the pointer null and ends
	// here.
	const AKRBuildableSubsystem* const Buildables = index == 0 ? AKRBuildableSubsystem::Get( GetWorld() ) : nullptr;
	if( !Buildables )
	{
		return;
	}
	const FFactoryCustomizationColorSlot Slot = Buildables->GetColorSlot_Data( 0 );
	for( UPrimitiveComponent* Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		// The primary colour fills the custom floats 0 to 2 and the secondary 3 to 5. Materials
		// that show the colours have to read the same places.
		Primitive->SetCustomPrimitiveDataVector3( 0, FVector( Slot.PrimaryColor.R, Slot.PrimaryColor.G, Slot.PrimaryColor.B ) );
		Primitive->SetCustomPrimitiveDataVector3( 3, FVector( Slot.SecondaryColor.R, Slot.SecondaryColor.G, Slot.SecondaryColor.B ) );
	}
}

void AKRItemPickup_Spawnable::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// Has to run first, because the outline's colour depends on the state that out_useState holds
	// afterwards.
	Super::UpdateUseState_Implementation( byCharacter, atLocation, componentHit, out_useState );
	if( !byCharacter || !byCharacter->IsLocallyControlled() )
	{
		return;
	}
	const AKRPlayerController* const Controller = byCharacter->GetKRPlayerController();
	const AKRHUD* const HUD = Controller ? Cast<AKRHUD>( Controller->GetHUD() ) : nullptr;
	// A missing controller or HUD counts as the mode being off, so the outline is still shown.
	if( !HUD || !HUD->GetTavriMode() )
	{
		const bool IsUsable = out_useState.State->IsChildOf( UKRUseState_Valid::StaticClass() );
		UKRBlueprintFunctionLibrary::ShowOutline( mMeshComponent, IsUsable ? EOutlineColor::OC_USABLE : EOutlineColor::OC_RED );
	}
}

void AKRItemPickup_Spawnable::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	Super::StopIsLookedAt_Implementation( byCharacter, state );
	UKRBlueprintFunctionLibrary::HideOutline( mMeshComponent );
}

bool AKRItemPickup_Spawnable::ShouldBeRegisteredForPickup() const { return GetOwner<AKRDropPod>() != nullptr; }

void AKRItemPickup_Spawnable::PlayPickupEffectImpl()
{
	PlayPickupEffect();

	UAkAudioEvent* Sound = mPickupSound;
	// A class without a sound of its own borrows that of the default drop class, which may have to
	// be loaded at this moment.
	if( !Sound )
	{
		const TSubclassOf<AKRItemPickup_Spawnable> DefaultClass = GetDefault<UKRResourceSettings>()->mItemDropClass.LoadSynchronous();
		Sound = DefaultClass ? DefaultClass.GetDefaultObject()->mPickupSound.Get() : nullptr;
	}
	if( Sound )
	{
		// Posted at a place and not on the actor, so the sound plays on when the drop is destroyed
		// by the pickup.
		UAkGameplayStatics::PostEventAtLocation( Sound, GetActorLocation(), GetActorRotation(), this );
	}
}
