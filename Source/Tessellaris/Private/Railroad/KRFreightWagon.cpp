/*
 * Lets a rail wagon take its character from what lies in its storage inventory. A change of items
 * leads to a new cargo type, and from that follow the slot layout, the payload mass and the
 * container mesh, so the type has to be settled before the other steps run. The server alone lays
 * out the inventory, while the mesh and the mass are worked out on every machine that gets the
 * item events. After a derailment the container moves apart from the wagon: the server records its
 * transform in each tick, and clients blend their own container towards the replicated value.
 */
#include "Railroad/KRFreightWagon.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "DamageTypes/KRDamageType.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/DamageEvents.h"
#include "Engine/OverlapResult.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Internationalization/StringTableRegistry.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadVehicleMovementComponent.h"
#include "Railroad/KRTrain.h"
#include "Resources/KRResourceSettings.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFreightWagon )

const FName AKRFreightWagon::VehicleMovementComponentName( TEXT( "VehicleMovementComponent" ) );
// BeginPlay looks the container up by this name, and the constructor creates no such component.
// Without a match mCargoMeshComponent is null, which is why the methods below test it.
const FName AKRFreightWagon::CargoMeshComponentName( TEXT( "CargoMesh" ) );

AKRFreightWagon::AKRFreightWagon()
{
	mVehicleMovement = CreateDefaultSubobject<UKRRailroadVehicleMovementComponent>( VehicleMovementComponentName );
	mVehicleMovement->SetUpdatedComponent( mMesh );

	mStorageInventory = CreateDefaultSubobject<UKRInventoryComponent>( TEXT( "StorageInventory" ) );
}

void AKRFreightWagon::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRFreightWagon, mCargoMeshComponentDerailedTransform );
}

void AKRFreightWagon::BeginPlay()
{
	Super::BeginPlay();
	mStorageInventory->OnItemAddedDelegate.AddDynamic( this, &AKRFreightWagon::OnItemAddedToFreight );
	mStorageInventory->OnItemRemovedDelegate.AddDynamic( this, &AKRFreightWagon::OnItemRemovedFromFreight );
	if( HasAuthority() )
	{
		mStorageInventory->SetDefaultSize( mInventorySize );
	}
	mCargoMeshComponent = FindObjectFast<UStaticMeshComponent>( this, CargoMeshComponentName );
	mFluidStackSize = GetDefault<UKRResourceSettings>()->GetStackSizeFromEnum( mFluidStackSizeDefault );

	// FCT_NONE asks for the type to be derived from the items that are already in the inventory,
	// before the mesh and the mass are set from it.
	UpdateFreightCargoType( EFreightCargoType::FCT_NONE );
	if( HasAuthority() && mStorageInventory->HasArbitrarySlotSizes() )
	{
		// Only the slots change here. mFreightCargoType remains FCT_NONE for an empty tank, so it
		// can still dock with a platform of either type.
		LayOutInventory( EFreightCargoType::FCT_Liquid ); // A tank that was saved empty stays one until the wagon carries something else.
	}
	MatchCargoMeshToCargo();
	UpdateFreightPayloadMass();
	// An unregistered component means that the wagon is empty and shows no container, so there is
	// nothing to put back at the place of the accident.
	if( mIsDerailed && mCargoMeshComponent && mCargoMeshComponent->IsRegistered() )
	{
		mCargoMeshComponent->SetWorldTransform( mCargoMeshComponentDerailedTransform, false, nullptr, ETeleportType::TeleportPhysics );
	}
}

void AKRFreightWagon::OnDerail( const FVector& velocity )
{
	if( HasAuthority() && mCargoMeshComponent )
	{
		mCargoMeshComponentDerailedTransform = mCargoMeshComponent->GetComponentTransform(); // Clients must not see the place of an earlier accident first.
	}
	Super::OnDerail( velocity );
}

// Moves the container of a client a part of the way to the server's transform in each frame, which
// hides the steps between network updates. The caller must have checked mCargoMeshComponent.
void AKRFreightWagon::FollowContainerOfServer( float deltaTime )
{
	constexpr float BlendRate = 10.f; // for each second
	// A frame of 0.02 s closes 20 % of the remaining gap. Frames of 0.1 s or longer reach the
	// target exactly, because a share above 1 would overshoot it.
	const float Share = FMath::Min( BlendRate * deltaTime, 1.f );
	// Local physics would pull the container away from the server's path again between two frames.
	mCargoMeshComponent->SetSimulatePhysics( false );
	const FVector Location = FMath::Lerp( mCargoMeshComponent->GetComponentLocation(), mCargoMeshComponentDerailedTransform.GetLocation(), Share );
	const FQuat Rotation = FQuat::Slerp( mCargoMeshComponent->GetComponentQuat(), mCargoMeshComponentDerailedTransform.GetRotation(), Share );
	mCargoMeshComponent->SetWorldLocationAndRotation( Location, Rotation, false, nullptr, ETeleportType::TeleportPhysics );
}

void AKRFreightWagon::Tick( float deltaTime )
{
	// In Unreal's default units of one centimetre this is 2 km.
	constexpr double MaxContainerDistance = 200000.0;

	Super::Tick( deltaTime );
	if( !mIsDerailed || !mCargoMeshComponent )
	{
		return;
	}
	if( !HasAuthority() )
	{
		FollowContainerOfServer( deltaTime );
		return;
	}
	mCargoMeshComponentDerailedTransform = mCargoMeshComponent->GetComponentTransform();
	// A container that falls or rolls without end would be simulated and replicated forever, so
	// its physics are frozen once it is too far from the wagon. One that no longer simulates is
	// left alone at whatever distance.
	if( mCargoMeshComponent->IsSimulatingPhysics()
		&& FVector::Dist( mCargoMeshComponentDerailedTransform.GetLocation(), GetActorLocation() ) > MaxContainerDistance )
	{
		FreezeDerailPhysics();
	}
}

void AKRFreightWagon::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	Super::DisplayDebug( canvas, debugDisplay, YL, YPos );
	if( debugDisplay.IsDisplayOn( KRDebugDisplay::Trains ) )
	{
		canvas->DisplayDebugManager.DrawString( GetName() );
		canvas->DisplayDebugManager.DrawString( FString::Printf( TEXT( "  (%s)\n" ), mStorageInventory->IsEmpty() ? TEXT( "empty" ) : TEXT( "has items" ) ) );
	}
}

UPawnMovementComponent* AKRFreightWagon::GetMovementComponent() const { return mVehicleMovement; }

// --- Use ---

void AKRFreightWagon::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// A derailed wagon leaves the use, and the text for it below, to the base class, so its
	// inventory can't be opened by this way.
	if( mIsDerailed )
	{
		Super::OnUse_Implementation( byCharacter, state );
		return;
	}
	if( AKRHUD* const HUD = byCharacter ? AKRHUD::GetOfLocalPawn( *byCharacter ) : nullptr; HUD && mInteractWidgetClass )
	{
		HUD->OpenInteractUI( mInteractWidgetClass, this );
	}
}

FText AKRFreightWagon::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	return mIsDerailed ? Super::GetLookAtDecription_Implementation( byCharacter, state )
					   : FText::Format( LOCTABLE( "Transportation_UI", "Trains/FreightCar/LookAtDescription/Open/Pattern" ), KRUseKey::GetName( byCharacter ) );
}

// --- The cargo ---

bool AKRFreightWagon::CanDockWithPlatformOfType( EFreightCargoType type ) const
{
	return mFreightCargoType == type || mFreightCargoType == EFreightCargoType::FCT_NONE;
}

// FCT_NONE means "derive the type from the fullest stack". Any other value is a request that only
// an empty wagon accepts: asking a wagon loaded with solid items for FCT_Liquid leaves its type as
// it was, and just refreshes the slot layout.
void AKRFreightWagon::UpdateFreightCargoType( EFreightCargoType type )
{
	mTransitoryCargoType = EFreightCargoType::FCT_NONE;
	const int32 FullestSlot = mStorageInventory->GetFullestStackIndex();
	if( type != EFreightCargoType::FCT_NONE )
	{
		mFreightCargoType = FullestSlot == INDEX_NONE ? type : mFreightCargoType;
	}
	else if( FullestSlot == INDEX_NONE )
	{
		mFreightCargoType = EFreightCargoType::FCT_NONE;
		// Returns before the layout step, so a tank that has just run dry keeps its single slot.
		return;
	}
	else
	{
		const EResourceForm Form = UKRItemDescriptor::GetForm( mStorageInventory->GetStackFromIndex( FullestSlot ).Item.ItemClass );
		// Gases share the tank with liquids; every other form travels as standard cargo.
		const bool IsFluid = Form == EResourceForm::RF_LIQUID || Form == EResourceForm::RF_GAS;
		mFreightCargoType = IsFluid ? EFreightCargoType::FCT_Liquid : EFreightCargoType::FCT_Standard;
	}

	if( HasAuthority() )
	{
		LayOutInventory( mFreightCargoType );
	}
}

// Gives the inventory one enlarged slot for a tank or mInventorySize ordinary slots for other
// cargo. It may be called repeatedly, as the size is touched only when it differs.
void AKRFreightWagon::LayOutInventory( EFreightCargoType type )
{
	const bool IsTank = type == EFreightCargoType::FCT_Liquid;
	const int32 NumSlots = IsTank ? 1 : mInventorySize;
	// Shrinking to one slot would cut off items that lie further back. While there are such items,
	// both the number of slots and their sizes stay unchanged.
	if( mStorageInventory->GetFirstIndexWithItem( NumSlots ) != INDEX_NONE )
	{
		return;
	}
	if( mStorageInventory->GetSizeLinear() != NumSlots )
	{
		mStorageInventory->Resize( NumSlots );
	}
	// Slot 0 is used by both layouts, so its special capacity has to go again when the wagon turns
	// to standard cargo.
	IsTank ? mStorageInventory->AddArbitrarySlotSize( 0, GetScaledFluidStackSize() ) : mStorageInventory->RemoveArbitrarySlotSize( 0 );
}

void AKRFreightWagon::OnItemAddedToFreight( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory )
{
	// The type comes first, because the fill level and the choice of the mesh both read it.
	UpdateFreightCargoType( EFreightCargoType::FCT_NONE );
	UpdateFreightPayloadMass();
	SetCargoMeshVisibility( true );
}

void AKRFreightWagon::OnItemRemovedFromFreight( TSubclassOf<UKRItemDescriptor> itemClass, int32 numRemoved, UKRInventoryComponent* targetInventory )
{
	// Taking out a part of the load keeps the type and the container. The mass is updated in both
	// cases, and after the type, so an emptied wagon ends with a payload of 0.
	if( mStorageInventory->IsEmpty() )
	{
		UpdateFreightCargoType( EFreightCargoType::FCT_NONE );
		SetCargoMeshVisibility( false );
	}
	UpdateFreightPayloadMass();
}

// Returns a fraction from 0 for empty to 1 for full, not a percentage. Standard cargo averages
// over all slots, empty ones included: with 4 slots, one full stack and one half stack give ( 1 +
// 0.5 ) / 4 = 0.375.
float AKRFreightWagon::GetInventoryFilledPercentage() const
{
	const int32 NumSlots = mStorageInventory->GetSizeLinear();
	if( mFreightCargoType == EFreightCargoType::FCT_NONE || NumSlots == 0 )
	{
		return 0.f;
	}
	const auto CalcFill = []( int32 num, int32 capacity ) { return capacity > 0 ? static_cast<float>( num ) / static_cast<float>( capacity ) : 0.f; };
	if( mFreightCargoType == EFreightCargoType::FCT_Liquid )
	{
		// A tank keeps its fluid in slot 0, whose capacity is the scaled stack size and not that
		// of the item.
		return CalcFill( mStorageInventory->GetStackFromIndex( 0 ).NumItems, GetScaledFluidStackSize() );
	}
	float Fill = 0.f;
	for( int32 Slot = 0; Slot < NumSlots; ++Slot )
	{
		const FInventoryStack& Stack = mStorageInventory->GetStackFromIndex( Slot );
		Fill += Stack.HasItems() ? CalcFill( Stack.NumItems, UKRItemDescriptor::GetStackSize( Stack.Item.ItemClass ) ) : 0.f;
	}
	return Fill / static_cast<float>( NumSlots );
}

void AKRFreightWagon::UpdateFreightPayloadMass()
{
	constexpr float LeastShare = 0.2f;
	const float Fill = GetInventoryFilledPercentage();
	// Any cargo at all weighs at least a fifth of the maximum. With a maximum of 50000 kg, a half
	// full wagon gets 50000 * ( 0.2 + 0.8 * 0.5 ) = 30000 kg, and an empty one 0.
	const float Payload = Fill > UE_SMALL_NUMBER ? mVehicleMovement->GetMaxPayloadMass() * ( LeastShare + ( 1.f - LeastShare ) * Fill ) : 0.f;
	mVehicleMovement->SetPayloadMass( Payload );
	if( mCargoMeshComponent )
	{
		mCargoMeshComponent->SetMassOverrideInKg( NAME_None, Payload );
	}
	UE_LOG( LogRailroad, Log, TEXT( "UpdateFreightPayloadMass, payload updated for '%s', it is %.1f %% filled, new payload is %.1f t." ), *GetName(),
		Fill * 100.f, Payload / 1000.f );
	// The train keeps totals for all its vehicles, which are out of date once this payload
	// changes.
	if( mTrain )
	{
		mTrain->RecalculateConsistPayloadData();
	}
}

// --- The container ---

UStaticMesh* AKRFreightWagon::GetCargoStaticMesh() const
{
	// While the wagon has no cargo type of its own, the transitory one picks the mesh. Anything
	// but FCT_Liquid, FCT_NONE included, gives the standard container.
	const EFreightCargoType ShownType = mFreightCargoType == EFreightCargoType::FCT_NONE ? mTransitoryCargoType : mFreightCargoType;
	return ( ShownType == EFreightCargoType::FCT_Liquid ? mContainerMeshLiquid : mContainerMeshStandard ).LoadSynchronous();
}

// Shows or hides the container by registering or unregistering its component, so a hidden one has
// no collision either. If the mesh can't be loaded, the component stays as it was.
void AKRFreightWagon::SetCargoMeshVisibility( bool visible )
{
	if( !mCargoMeshComponent )
	{
		return;
	}
	if( !visible )
	{
		if( mCargoMeshComponent->IsRegistered() )
		{
			mCargoMeshComponent->UnregisterComponent();
		}
		return;
	}
	UStaticMesh* const Mesh = GetCargoStaticMesh();
	if( !Mesh )
	{
		UE_LOG( LogGame, Warning, TEXT( "SetCargoMeshVisibility: Failed to find or load cargo mesh for '%s'" ), *GetName() );
		return;
	}
	mCargoMeshComponent->SetStaticMesh( Mesh );
	// Overrides made for the former mesh may not fit the slots of the new one. They are dropped
	// here, and the customization is applied again at the end.
	mCargoMeshComponent->EmptyOverrideMaterials();
	if( !mCargoMeshComponent->IsRegistered() )
	{
		mCargoMeshComponent->RegisterComponent();
	}
	ApplyCustomizationData_Native( mCustomizationData );
}

void AKRFreightWagon::MatchCargoMeshToCargo() { SetCargoMeshVisibility( !mStorageInventory->IsEmpty() ); }

// Clears the space above the container of player characters: each one found there is put down
// beside it, damaged and, if ragdolled, thrown.
void AKRFreightWagon::KillOverlappedCharacters()
{
	constexpr double DropHeight = 500.0;
	constexpr double DistanceAside = 640.0;
	constexpr double HeightAside = 300.0;
	constexpr float Damage = 100.f;
	constexpr double RagdollSpeed = 5000.0;
	constexpr double RagdollLift = 1000.0;

	if( !mCargoMeshComponent )
	{
		return;
	}
	const FTransform& Container = mCargoMeshComponent->GetComponentTransform();
	const FVector Center = Container.GetLocation() + Container.GetUnitAxis( EAxis::Z ) * DropHeight;
	TArray<FOverlapResult> Overlaps;
	// MakeBox takes half extents, so the searched box measures 1280 x 320 x 320 units. It is
	// turned with the container.
	GetWorld()->OverlapMultiByChannel( Overlaps, Center, Container.GetRotation(), ECC_Pawn, FCollisionShape::MakeBox( FVector( 640.0, 160.0, 160.0 ) ) );
	// An overlap is reported for each component, and the set keeps a character with several of
	// them from being damaged more than once.
	TSet<AKRCharacterPlayer*> Characters;
	for( const FOverlapResult& Overlap : Overlaps )
	{
		if( AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( Overlap.GetActor() ) )
		{
			Characters.Add( Character );
		}
	}

	const FVector Aside = Container.GetLocation() + Container.GetUnitAxis( EAxis::Y ) * DistanceAside + FVector::UpVector * HeightAside;
	for( AKRCharacterPlayer* const Character : Characters )
	{
		// Has to be taken before the teleport, which changes the character's location.
		FVector Direction = Container.GetLocation() - Character->GetActorLocation();
		Direction.Z = RagdollLift;
		Character->SetActorLocation( Aside, false, nullptr, ETeleportType::TeleportPhysics );
		Character->TakeDamage( Damage, FDamageEvent( mFreightDropDamageClass.Get() ), Character->GetController(), this );
		// Asked after the damage, so that a ragdoll started by it counts too.
		if( Character->IsRagdolled() )
		{
			// The speed is 5000 at any distance. An offset of ( 300, 0 ) gives the direction (
			// 300, 0, 1000 ) and a velocity of about ( 1437, 0, 4789 ).
			Character->GetMesh3P()->SetPhysicsLinearVelocity( Direction.GetSafeNormal() * RagdollSpeed );
		}
	}
}
