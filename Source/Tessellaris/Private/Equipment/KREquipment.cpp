/*
 * Manages the life of an item that a character carries: getting an owner, being equipped and put
 * away, paying for its use and saving its state. Equip sets the instigator and mPlayerCharacter,
 * attaches the actor and its child, adds the damage modifiers and plays a montage, and UnEquip
 * takes those links away again. Owner and instigator have separate roles: UnEquip clears the
 * instigator but leaves the owner, so code that must also work for put-away equipment asks the
 * owner. Subclasses hook in through WasEquipped and WasUnEquipped, which both run while the
 * instigator is set.
 */
#include "Equipment/KREquipment.h"

#include "AkAudioEvent.h"
#include "Animation/AimOffsetBlendSpace.h"
#include "Animation/AnimInstance.h"
#include "Animation/AnimMontage.h"
#include "Animation/AnimSequence.h"
#include "CameraAnimationSequence.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KREmptyHands.h"
#include "Character/KRHealthComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/SkeletalMesh.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Equipment/KREquipmentChild.h"
#include "Equipment/KRMainMeshAttachment.h"
#include "GameFramework/DamageType.h"
#include "HAL/IConsoleManager.h"
#include "InputMappingContext.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Resources/KREquipmentDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipment )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipmentAnimation )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipmentMontage )

static TAutoConsoleVariable<bool> CVarAlwaysShowStinger( TEXT( "KREquipment.AlwaysShowStinger" ), false,
	TEXT( "When true, the equip animation will always play the stinger variant, aka first time equipped variant" ) );

AKREquipment::AKREquipment()
{
	bReplicates = true;
	bNetUseOwnerRelevancy = true;
	PrimaryActorTick.bCanEverTick = true;

	// A script class that overrides the event has a UFunction of its own, whose outer is not
	// AKREquipment. The answer is found once here, so that DispatchAdjustDamage can pass by the
	// script call where there is no override.
	const UFunction* const AdjustEvent = GetClass()->FindFunctionByName( TEXT( "AdjustDamage" ) );
	mHasScriptAdjustDamage = AdjustEvent && AdjustEvent->GetOuter() != AKREquipment::StaticClass();
}

void AKREquipment::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Equip and UnEquip set the instigator on the machine they run on, so its replication is
	// switched off.
	DISABLE_REPLICATED_PRIVATE_PROPERTY( AActor, Instigator );
	DOREPLIFETIME( AKREquipment, mChildEquipment );
}

void AKREquipment::BeginPlay()
{
	Super::BeginPlay();
	if( !GetInstigator() )
	{
		SetEquipmentVisibility( false );
	}
	for( USkeletalMeshComponent* const Mesh : TInlineComponentArray<USkeletalMeshComponent*>( this ) )
	{
		Mesh->SetReceivesDecals( false );
		Mesh->VisibilityBasedAnimTickOption = EVisibilityBasedAnimTickOption::OnlyTickPoseWhenRendered;
	}
	// If Equip ran before BeginPlay, the ticks stay on; otherwise the equipment sleeps until it is
	// equipped.
	SetEquipmentTicks( IsEquipped() );
}

void AKREquipment::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( IsValid( mChildEquipment ) )
	{
		mChildEquipment->Destroy();
	}
	// A character that is being destroyed counts too: the equipment's mapping context would stay bound on its controller.
	if( mPlayerCharacter )
	{
		// Overrides of WasUnEquipped reach the character through the instigator, so it is set
		// again before UnEquip runs.
		SetInstigator( mPlayerCharacter );
		UnEquip();
	}
}

EEquipmentSlot AKREquipment::GetEquipmentSlot( TSubclassOf<AKREquipment> inClass )
{
	if( !inClass )
	{
		UE_LOG( LogGame, Warning, TEXT( "KREquipment::GetEquipmentSlot: class was nullptr." ) );
		return EEquipmentSlot::ES_NONE;
	}
	// The class default object holds the slot, so it can be asked for without spawning the
	// equipment.
	return inClass.GetDefaultObject()->mEquipmentSlot;
}

AKRCharacterPlayer* AKREquipment::GetInstigatorCharacter() const { return Cast<AKRCharacterPlayer>( GetInstigator() ); }

bool AKREquipment::IsLocalInstigator() const
{
	// This asks the owner, not the instigator, so the answer is the same whether or not the
	// equipment is equipped.
	const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>( GetOwner() );
	return Character && Character->IsLocallyControlled();
}

// ---------------------------------------------------------------------------------------------------------------------
// Equipping

void AKREquipment::OnEquipmentSpawned( AKRCharacterPlayer* character )
{
	// The owner has to be set on spawning: IsLocalInstigator and FlushItemState read it, and a
	// client's server calls, such as Server_ChargeForUse, only get through on an actor that its
	// connection owns.
	SetOwner( character );
	SpawnChildEquipment();
}

void AKREquipment::Equip( AKRCharacterPlayer* character )
{
	check( IsValid( character ) );
	// A second run of the steps below would add the damage modifiers twice, so only the materials
	// are refreshed.
	if( IsEquipped() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Equip failed because we're already equipped" ) );
		UpdateMaterialsFromCameraMode();
		return;
	}
	SetEquipmentTicks( true );
	SetInstigator( character );
	mPlayerCharacter = character;

	ApplyPlayerCustomizationData( FPlayerCustomizationData( character->GetCachedPlayerCustomizationData() ) );
	if( m1PAnimClass && character->IsFirstPerson() )
	{
		character->GetMesh1P()->SetAnimInstanceClass( m1PAnimClass );
	}
	if( AKRPlayerState* const State = character->GetPlayerState<AKRPlayerState>() )
	{
		// With the console variable on, the right side is not evaluated, so the player state does
		// not record this first time.
		mShowStingerOnEquip = CVarAlwaysShowStinger.GetValueOnGameThread() || State->GetAndSetFirstTimeEquipped( this );
	}

	AttachToMainMesh( *character );
	if( IsValid( mChildEquipment ) )
	{
		mChildEquipment->Equip( character, this );
	}
	SetEquipmentVisibility( character->ShouldShowEquipment( this ) );
	SetLocalControlActive( IsLocalInstigator() && !IsAtTheWheel( *character ) ); // A driver gets the keys when he has his body back.

	if( UKRHealthComponent* const Health = character->GetHealthComponent(); IsValid( Health ) )
	{
		for( FDamageModifier Modifier : mReceivedDamageModifiers )
		{
			// The loop variable is a copy, so the class's own list stays unmarked. The mark names
			// this equipment as the source, by which UnEquip asks for the modifiers to be removed.
			Modifier.AppliedBy = this;
			Health->AddDamageModifier( Modifier );
		}
	}
	character->mOnRagdollStateChanged.AddUniqueDynamic( this, &AKREquipment::OnCharacterRagdollStateChanged );
	PlayWeightedEquipmentMontage( mHasStingerMontage && ShouldShowStinger() ? mStingerMontage : mEquipMontage, mPickedEquipMontage );
	// This comes last so that overrides find the equipment attached and the instigator set.
	WasEquipped();
}

void AKREquipment::UnEquip()
{
	if( !IsEquipped() )
	{
		UE_LOG( LogFactory, Warning, TEXT( "Put down failed because we where never equipped." ) );
		SetEquipmentVisibility( false );
		return;
	}
	StopCurrentEquipmentMontage( true );
	PlayUnEquipMontage();
	DetachFromActor( FDetachmentTransformRules::KeepWorldTransform );
	// Detaching with the world transform kept also keeps any scale taken over from the mesh, so it
	// is put back to one.
	SetActorScale3D( FVector::OneVector );
	SetLocalControlActive( false );

	if( UKRHealthComponent* const Health = mPlayerCharacter->GetHealthComponent(); IsValid( Health ) )
	{
		Health->RemoveDamageModifiersAppliedFromObject( this );
	}
	mPlayerCharacter->mOnRagdollStateChanged.RemoveAll( this );
	WasUnEquipped();

	// The instigator and mPlayerCharacter may only be cleared from here on, since the steps above,
	// WasUnEquipped among them, still use them.
	SetInstigator( nullptr );
	mPlayerCharacter = nullptr;
	mHeldDefaultActions = 0;
	SetEquipmentTicks( false );
	SetEquipmentVisibility( false );
}

void AKREquipment::AttachToMainMesh( const AKRCharacterPlayer& character ) { KRMainMesh::Attach( *this, character, mAttachSocket ); }

void AKREquipment::SetEquipmentTicks( bool ticks )
{
	// The actor's own tick flag stands for the state of all its components. Code that switched the
	// actor tick directly would make the next call return here and leave the components as they
	// were.
	if( IsActorTickEnabled() == ticks )
	{
		return;
	}
	SetActorTickEnabled( ticks );
	for( UActorComponent* const Component : TInlineComponentArray<UActorComponent*>( this ) )
	{
		if( USkeletalMeshComponent* const Mesh = Cast<USkeletalMeshComponent>( Component ) )
		{
			Mesh->bPauseAnims = !ticks;
		}
		// The second argument asks for a reset, so components start afresh when switched on and
		// are simply stopped when switched off.
		Component->SetActive( ticks, ticks );
	}
}

void AKREquipment::SpawnChildEquipment()
{
	// A child that is still valid is kept, so a repeated call does not spawn a second one.
	if( !mChildEquipmentClass || IsValid( mChildEquipment ) )
	{
		return;
	}
	FActorSpawnParameters Parameters;
	Parameters.Owner = this;
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
	mChildEquipment = GetWorld()->SpawnActor<AKREquipmentChild>( mChildEquipmentClass, Parameters );
	checkf( mChildEquipment, TEXT( "%s could not spawn its child of class %s" ), *GetName(), *mChildEquipmentClass->GetName() );
}

void AKREquipment::OnChildEquipmentReplicated()
{
	// On a client, Equip can run before the child has arrived, and then skips it. This catches up
	// once the child is there, and sets its visibility last because the child's Equip always
	// unhides it.
	if( IsEquipped() && IsValid( mChildEquipment ) )
	{
		mChildEquipment->Equip( mPlayerCharacter, this );
		mChildEquipment->SetEquipmentVisibility( mPlayerCharacter->ShouldShowEquipment( this ) );
	}
}

void AKREquipment::WasSlottedIn_Implementation( AKRCharacterPlayer* holder ) {}

void AKREquipment::WasRemovedFromSlot_Implementation() {}

void AKREquipment::WasEquipped_Implementation() {}

void AKREquipment::WasUnEquipped_Implementation() {}

bool AKREquipment::CanPickBestUsableActor_Implementation() const { return true; }

float AKREquipment::AdjustDamage_Implementation( float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	return damageAmount;
}

float AKREquipment::DispatchAdjustDamage( float damageAmount, const UDamageType* damageType, AController* instigatedBy, AActor* damageCauser )
{
	// The direct call is still virtual, so a C++ subclass that overrides
	// AdjustDamage_Implementation is reached as well.
	return mHasScriptAdjustDamage ? AdjustDamage( damageAmount, damageType, instigatedBy, damageCauser )
								  : AdjustDamage_Implementation( damageAmount, damageType, instigatedBy, damageCauser );
}

// ---------------------------------------------------------------------------------------------------------------------
// The cost of a use

bool AKREquipment::CanAffordUse() const
{
	const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	const UKRInventoryComponent* const Inventory = Character ? Character->GetInventory() : nullptr;
	// Equipment without a player character or an inventory has nothing to pay from and counts as
	// able to pay, as does any use under the no-cost cheat.
	if( !Inventory || ( GameState && GameState->GetCheatNoCost() ) )
	{
		return true;
	}
	// An amount of zero or less is never missing: with costs of 2 and 0, only the first is looked
	// up in the inventory.
	const auto IsMissing = [ Inventory ]( const FItemAmount& cost ) { return cost.Amount > 0 && !Inventory->HasItems( cost.ItemClass, cost.Amount ); };
	return !mCostToUse.ContainsByPredicate( IsMissing );
}

void AKREquipment::ChargeForUse()
{
	// A client removes nothing itself. The server call runs this same method again with authority,
	// and that run takes the items.
	if( !HasAuthority() )
	{
		Server_ChargeForUse();
	}
	else if( const AKRCharacterPlayer* const Character = GetInstigatorCharacter() )
	{
		for( const FItemAmount& Cost : mCostToUse )
		{
			Character->GetInventory()->Remove( Cost.ItemClass, Cost.Amount );
		}
	}
}

bool AKREquipment::Server_ChargeForUse_Validate() { return true; }

void AKREquipment::Server_ChargeForUse_Implementation() { ChargeForUse(); }

void AKREquipment::DidNotAffordUse_Implementation() { UE_LOG( LogGame, Verbose, TEXT( "Could not afford to use %s" ), *GetFullName() ); }

void AKREquipment::SetSelectedConsumableType( TSubclassOf<UKRItemDescriptor> selectedConsumableType )
{
	// The base class has no consumables to choose from, so a call that reaches it stops the
	// program where checks are compiled in. Callers need a subclass that overrides this.
	checkf( false, TEXT( "SetSelectedConsumableType not implemented for Equipment '%s'" ), *GetPathName() );
}

// ---------------------------------------------------------------------------------------------------------------------
// The item state

FKRDynamicStruct AKREquipment::SaveToItemState_Implementation() const { return FKRDynamicStruct(); }

void AKREquipment::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState ) {}

void AKREquipment::FlushItemState()
{
	// Only the server writes item states. The character is found through the owner, so the state
	// of equipment that is slotted in but not equipped can be saved too.
	const AKRCharacterPlayer* const Character = HasAuthority() ? GetOwner<AKRCharacterPlayer>() : nullptr;
	UKRInventoryComponentEquipment* const Slot = Character ? Character->GetEquipmentSlot( mEquipmentSlot ) : nullptr;
	const int32 Index = Slot ? Slot->FindSlotForSlottedInEquipment( this ) : INDEX_NONE;
	if( !Slot || !Slot->IsValidIndex( Index ) || !Slot->GetStackFromIndex( Index ).HasItems() )
	{
		return;
	}
	UClass* const ItemClass = Slot->GetStackFromIndex( Index ).Item.ItemClass;
	const bool IsEquipmentItem = ItemClass && ItemClass->IsChildOf( UKREquipmentDescriptor::StaticClass() );
	const TSubclassOf<AKREquipment> EquipmentClass = IsEquipmentItem ? UKREquipmentDescriptor::GetEquipmentClass( ItemClass ) : nullptr;
	// The state is written only if the stack's item still names a class that this actor is an
	// instance of. Otherwise it would end up on a different item that now lies at the same index.
	if( EquipmentClass && IsA( EquipmentClass ) )
	{
		Slot->SetStateOnIndex( Index, SaveToItemState() );
	}
}
