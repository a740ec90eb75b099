// What players do with the contents of a designer: they save them as a blueprint, load another one and clear the designer.

#include "Buildables/KRBuildableBlueprintDesigner.h"

#include "Blueprints/KRBlueprintCategory.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableStorage.h"
#include "Buildables/KRDismantleRefund.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SceneComponent.h"
#include "Engine/World.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Player/KRChatManager.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"

namespace
{
	// Null both when the controller controls nothing and when it controls something other than an
	// AKRCharacterPlayer, because Cast gives null for either.
	AKRCharacterPlayer* GetDesignerUser( const AKRPlayerController& controller ) { return Cast<AKRCharacterPlayer>( controller.GetControlledCharacter() ); }

	UKRInventoryComponent* GetDesignerUserInventory( const AKRPlayerController& controller )
	{
		const AKRCharacterPlayer* const Character = GetDesignerUser( controller );
		return Character ? Character->GetInventory() : nullptr;
	}

	// Merges entries of the same item, which CanAffordToLoad depends on: it subtracts the
	// storage's stock from each entry. With 10 plates stored and two separate entries of 8, both
	// would seem covered, whereas the merged entry of 16 still leaves 6 to pay.
	TArray<FItemAmount> GetConsolidatedCost( const UKRBlueprintDescriptor& blueprintDesc )
	{
		TArray<FItemAmount> Cost;
		blueprintDesc.GetBlueprintCost( Cost );
		UKRInventoryLibrary::ConsolidateItemsAmount( Cost );
		return Cost;
	}
}

// Looks the descriptor up by name each time instead of keeping a pointer. The result is null when
// no existing blueprint is being edited or there is no subsystem, so callers must check it.
UKRBlueprintDescriptor* AKRBuildableBlueprintDesigner::GetCurrentDescriptor() const
{
	const AKRBlueprintSubsystem* const Blueprints = IsEdittingExistingBlueprint() ? AKRBlueprintSubsystem::Get( GetWorld() ) : nullptr;
	return Blueprints ? Blueprints->FindBlueprintDescriptor( mCurrentRecordData.BlueprintName ) : nullptr;
}

FBlueprintRecord AKRBuildableBlueprintDesigner::GetCurrentBlueprintRecord() const
{
	// Works on a copy, so the category that the subsystem fills in does not end up in
	// mCurrentRecordData.
	FBlueprintRecord Record = mCurrentRecordData;
	if( const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		Blueprints->AssignCurrentCategoryToBlueprintRecord( Record );
	}
	return Record;
}

void AKRBuildableBlueprintDesigner::SetCurrentBlueprint( const UKRBlueprintDescriptor* blueprintDesc )
{
	// A null descriptor resets the record to an empty one, which is how DismantleCurrentBuildables
	// ends the editing.
	mCurrentRecordData = blueprintDesc ? blueprintDesc->GetDescriptorAsRecord() : FBlueprintRecord();
	FlushNetDormancy();
	// The engine does not run a C++ rep notify on the machine that sets the value, so it is called
	// by hand. It must come after the assignment to see the new record.
	OnRep_RecordData();
}

void AKRBuildableBlueprintDesigner::OnBlueprintDescriptorUpdated( UKRBlueprintDescriptor* blueprintDescriptor )
{
	// Updates of other blueprints are ignored. The match is by name, and the parameter must not be
	// null while an existing blueprint is being edited.
	if( IsEdittingExistingBlueprint() && blueprintDescriptor->HasName( mCurrentRecordData.BlueprintName ) )
	{
		SetCurrentBlueprint( blueprintDescriptor );
	}
}

// --- Saving ---

/** Describes the categories of a record to the server, which has other category objects. */
static void SendSaveRequest( AKRBuildableBlueprintDesigner& designer, AKRPlayerController& controller, const FBlueprintRecord& record )
{
	FBlueprintCategoryRecord Category;
	// The flag tells a record without a category from one whose category has an empty name, since
	// the name and priority keep their defaults in the first case.
	Category.IsUndefined = !record.Category;
	if( record.Category )
	{
		Category.CategoryName = record.Category->GetCategoryNameFromInstanceAsString();
		Category.MenuPriority = record.Category->GetMenuPriorityFromInstance();
	}
	FBlueprintSubCategoryRecord SubCategory;
	SubCategory.IsUndefined = !record.SubCategory;
	if( record.SubCategory )
	{
		SubCategory.SubCategoryName = record.SubCategory->GetCategoryNameFromInstanceAsString();
		SubCategory.MenuPriority = record.SubCategory->GetMenuPriorityFromInstance();
	}
	if( UKRBlueprintRemoteCallObject* const RemoteCalls = controller.GetRemoteCallObjectOfClass<UKRBlueprintRemoteCallObject>() )
	{
		RemoteCalls->Server_SaveBlueprintInDesigner( &designer, &controller, record, Category, SubCategory );
	}
}

/** Tells the player in the chat that the server does not have his blueprint. */
static void TellThatBlueprintIsNotSaved( AKRPlayerController& controller, const AKRBlueprintSubsystem& blueprints, const FString& name )
{
	if( AKRPlayerState* const State = controller.GetPlayerState<AKRPlayerState>() )
	{
		// NoRoom is chosen only when the subsystem has no room for this name; any other reason for
		// the failure gets the general NotSaved text.
		const TCHAR* const Key = blueprints.HasRoomForBlueprint( name ) ? TEXT( "Blueprints/Messages/NotSaved" ) : TEXT( "Blueprints/Messages/NoRoom" );
		const FText Text = FText::Format( FText::FromStringTable( TEXT( "Menus_UI" ), Key ), FText::FromString( name ) );
		FChatMessageStruct Message( Text.ToString(), State, controller.GetWorld()->GetGameState()->GetServerWorldTimeSeconds() );
		Message.MessageType = EKRChatMessageType::CMT_SystemMessage;
		controller.Client_SendChatMessage( Message );
	}
}

void AKRBuildableBlueprintDesigner::SaveBlueprint( FBlueprintRecord blueprintRecord, AKRPlayerController* controller )
{
	if( !controller )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to Save Blueprint, Invalid player controller" ) );
		return;
	}
	// Done before the authority check, so that the request to the server, the archive and the chat
	// message all use the same sanitized name.
	blueprintRecord.BlueprintName = AKRBlueprintSubsystem::SanitizeBlueprintFileName( blueprintRecord.BlueprintName );
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	if( !Blueprints )
	{
		return;
	}
	if( !HasAuthority() )
	{
		// The server ignores such a record without an answer.
		AKRBlueprintSubsystem::IsRecordFromClientAllowed( blueprintRecord )
			? SendSaveRequest( *this, *controller, blueprintRecord )
			: TellThatBlueprintIsNotSaved( *controller, *Blueprints, blueprintRecord.BlueprintName );
		return;
	}

	// The number logged counts all of mBuildables, while the archive receives only those that pass
	// IsStandingInside, so the two can differ.
	UE_LOG( LogGame, Log, TEXT( "Saving %i buildables in blueprinter" ), mBuildables.Num() );
	FBlueprintHeader Header;
	// LoadBlueprintIntoDesigner passes the same offset transform when it places the buildings
	// again, so both sides must keep using the same one. On failure the method leaves before the
	// cached header, the descriptor and the current record are touched.
	if( !Blueprints->WriteBlueprintToArchive( blueprintRecord, GetOffsetTransform(), mBuildables.FilterByPredicate( &IsStandingInside ), mDimensions, Header ) )
	{
		TellThatBlueprintIsNotSaved( *controller, *Blueprints, blueprintRecord.BlueprintName );
		return;
	}
	// LoadBlueprintIntoDesigner reads the dimensions from this cache, so it has to follow each
	// successful write.
	Blueprints->UpdateCachedHeader( Header );

	// Saving under a known name updates the descriptor that exists, so pointers to it stay good;
	// only a new name creates one.
	UKRBlueprintDescriptor* Descriptor = Blueprints->FindBlueprintDescriptor( Header.BlueprintName );
	if( Descriptor )
	{
		UKRBlueprintCategory* Category = nullptr;
		UKRBlueprintSubCategory* SubCategory = nullptr;
		Blueprints->GetBlueprintCategoryAndSubCategoryForDescriptor( Descriptor, Category, SubCategory );
		// The descriptor moves only when the subcategory differs, and it leaves the old one before
		// it is filed under the new one.
		if( SubCategory != blueprintRecord.SubCategory )
		{
			Blueprints->RemoveBlueprintDescriptorFromSubCategory( Descriptor );
			Blueprints->FindSubcategoryAndAddBlueprintDescriptor( Descriptor, blueprintRecord );
		}
		Descriptor->UpdateData( blueprintRecord );
		Descriptor->InitializeHeaderInfo( Header );
		// The new contents may need other recipes than the old ones, and loading is refused while
		// this flag is false.
		Descriptor->SetRecipeRequirementsAreMet( Blueprints->AreRecipeRequirementsMetForBlueprint( Header ) );
	}
	else
	{
		Descriptor = Blueprints->CreateBlueprintDescriptor( blueprintRecord, Header, true );
	}
	// The current record is read back from the descriptor, not copied from the parameter, so the
	// designer shows what the descriptor now holds.
	SetCurrentBlueprint( Descriptor );
}

// --- Loading ---

EBlueprintDesignerLoadResult AKRBuildableBlueprintDesigner::LoadBlueprintIntoDesigner( UKRBlueprintDescriptor* blueprintDesc, AKRPlayerController* controller )
{
	if( !controller )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to Load Blueprint into Designer! Invalid Controller." ) );
		return EBlueprintDesignerLoadResult::BDLR_Undefined;
	}
	if( !blueprintDesc )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to Load Blueprint into Designer! Nullptr." ) );
		return EBlueprintDesignerLoadResult::BDLR_InvalidDescriptor;
	}
	if( !blueprintDesc->GetRecipeRequirementsAreMet() )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to Load Blueprint into Designer! Missing Recipe requirements." ) );
		return EBlueprintDesignerLoadResult::BDLR_MissingRecipes;
	}

	// From here to the authority check the tests run on the client as well as on the server. A
	// client thus gets its refusal at once, and nothing has been changed when one of them fails.
	const FString Name = blueprintDesc->GetItemNameFromInstanceAsString();
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	const FBlueprintHeader* const Header = Blueprints ? Blueprints->FindCachedHeader( Name ) : nullptr;
	if( !Header )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to find blueprint header for %s " ), *Name );
		return EBlueprintDesignerLoadResult::BDLR_MissingFile;
	}
	// The dimensions must be equal, so a blueprint smaller than the designer is refused just like
	// a larger one.
	if( Header->Dimensions != mDimensions )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Dimensions Mismatch between blueprint and designer! " ) );
		return EBlueprintDesignerLoadResult::BDLR_IncorrectDimensions;
	}
	// A missing character or inventory is reported as CannotAfford. The check also covers
	// RemoveCostToLoad below, which dereferences the character and its inventory without testing
	// them.
	UKRInventoryComponent* const Inventory = GetDesignerUserInventory( *controller );
	if( !Inventory )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to find inventory for player! " ) );
		return EBlueprintDesignerLoadResult::BDLR_CannotAfford;
	}
	if( !CanAffordToLoad( blueprintDesc, Inventory ) )
	{
		UE_LOG( LogFactoryBlueprint, Log, TEXT( "Cannot Afford Blueprint" ) );
		return EBlueprintDesignerLoadResult::BDLR_CannotAfford;
	}

	// On a client, success means only that the local checks passed; the server repeats them and
	// does the loading.
	if( !HasAuthority() )
	{
		if( UKRBlueprintRemoteCallObject* const RemoteCalls = controller->GetRemoteCallObjectOfClass<UKRBlueprintRemoteCallObject>() )
		{
			RemoteCalls->Server_LoadBlueprintInDesigner( this, controller, Name );
		}
		return EBlueprintDesignerLoadResult::BDLR_Success;
	}

	// Only a file that reads may replace the contents.
	if( !Blueprints->ReadBlueprintFromDisc( Name ) )
	{
		return EBlueprintDesignerLoadResult::BDLR_MissingFile;
	}
	// The refund reaches the storage and the inventory before RemoveCostToLoad takes the price.
	// CanAffordToLoad ran earlier and did not count it, so a player must be able to pay without
	// the refund.
	DismantleCurrentBuildables( controller );
	TArray<AKRBuildable*> Buildables;
	Blueprints->LoadStoredBlueprint( blueprintDesc, GetOffsetTransform(), Buildables, false, this, controller->GetPawn() );
	// By now the old contents are gone and refunded, and the record and cost have been reset. The
	// designer is left empty and the player is not charged.
	if( Buildables.IsEmpty() )
	{
		return EBlueprintDesignerLoadResult::BDLR_MissingFile;
	}
	mBuildables = Buildables;
	// Charged only once the buildings stand, so a failed load costs nothing.
	RemoveCostToLoad( blueprintDesc, GetDesignerUser( *controller ) );
	SetCurrentBlueprint( blueprintDesc );
	// Needs the new mBuildables, and replaces the cost that DismantleCurrentBuildables has
	// emptied.
	RecalculateBlueprintCost();
	return EBlueprintDesignerLoadResult::BDLR_Success;
}

// Counts the designer's storage first and leaves the rest to the inventory and the central
// storage. A cost of 30 with 12 in the storage asks for 18; an amount of zero or less means that
// the storage covers the item alone.
bool AKRBuildableBlueprintDesigner::CanAffordToLoad( UKRBlueprintDescriptor* blueprintDesc, UKRInventoryComponent* inventory ) const
{
	TArray<FItemAmount> Cost = GetConsolidatedCost( *blueprintDesc );
	for( FItemAmount& Item : Cost )
	{
		Item.Amount -= mStorage ? mStorage->GetStorageInventory()->GetNumItems( Item.ItemClass ) : 0;
	}
	return UKRInventoryLibrary::CanAffordWithCentralStorage( *inventory, Cost );
}

// Takes from the storage first, in the same order in which CanAffordToLoad counts, and charges the
// remainder to the player. The character and its inventory must not be null.
void AKRBuildableBlueprintDesigner::RemoveCostToLoad( UKRBlueprintDescriptor* blueprintDesc, AKRCharacterPlayer* character )
{
	UKRInventoryComponent& Inventory = *character->GetInventory();
	// Leaves before the loop, so the storage is spared as well as the inventory.
	if( Inventory.GetNoBuildCost() )
	{
		return;
	}
	TArray<FItemAmount> Cost = GetConsolidatedCost( *blueprintDesc );
	for( FItemAmount& Item : Cost )
	{
		UKRInventoryComponent* const Storage = mStorage ? mStorage->GetStorageInventory() : nullptr;
		// The smaller of stock and need is taken. For a cost of 30, a stock of 12 gives 12 and
		// leaves 18 for PayCost, while a stock of 50 gives 30 and leaves 0.
		const int32 NumStored = Storage ? FMath::Min( Storage->GetNumItems( Item.ItemClass ), Item.Amount ) : 0;
		if( NumStored > 0 )
		{
			Storage->Remove( Item.ItemClass, NumStored );
			Item.Amount -= NumStored;
		}
	}
	UKRInventoryLibrary::PayCost( Inventory, Cost );
}

// --- Clearing ---

void AKRBuildableBlueprintDesigner::GetCurrentBuildablesDismantleRefund( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const
{
	out_refund = KRDismantleRefund::GetRefundOfGroup( mBuildables, noBuildCostEnabled );
}

// On the server the refund is worked out and handed over first, then the buildings are dismantled,
// and last the record and cost are reset. A client only sends the request.
void AKRBuildableBlueprintDesigner::DismantleCurrentBuildables( AKRPlayerController* controller )
{
	if( !controller )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to dismantle, invalid player controller" ) );
		return;
	}
	if( !HasAuthority() )
	{
		if( UKRBlueprintRemoteCallObject* const RemoteCalls = controller->GetRemoteCallObjectOfClass<UKRBlueprintRemoteCallObject>() )
		{
			RemoteCalls->Server_ClearBlueprintDesigner( this, controller );
		}
		return;
	}
	UKRInventoryComponent* const Inventory = GetDesignerUserInventory( *controller );
	// Without an inventory nothing is dismantled, so no building is lost without its refund.
	if( !Inventory )
	{
		return;
	}

	// Stays set until the method returns, through the dismantling and the final broadcast; the
	// guard then restores the earlier value.
	const TGuardValue<bool> DismantlingAll( mIsDismantlingAll, true );
	TArray<FInventoryStack> Refund;
	// Must come before the dismantling, because the refund is worked out from the buildings while
	// they still stand.
	GetCurrentBuildablesDismantleRefund( Refund, Inventory->GetNoBuildCost() );
	// AddStacks returns what did not fit, and that goes on to the next place. Of 100 items the
	// storage may take 60 and the inventory 30, and the last 10 are dropped on the ground.
	if( mStorage )
	{
		Refund = UKRInventoryLibrary::AddStacks( *mStorage->GetStorageInventory(), Refund );
	}
	Refund = UKRInventoryLibrary::AddStacks( *Inventory, Refund );
	if( !Refund.IsEmpty() )
	{
		FDismantleHelpers::DropRefundOnGroundNoActor( GetWorld(), mRefundLocationComponent->GetComponentLocation(), this, Refund );
	}

	// The mark keeps belts and pipes from being merged when the attachment between them falls.
	TArray<AActor*> Actors;
	for( AKRBuildable* const Building : mBuildables.FilterByPredicate( &IsStandingInside ) )
	{
		Building->SetIsDismantleRequested( true );
		// Children are collected ahead of their building, while it still stands to name them.
		IKRDismantleInterface::Execute_GetChildDismantleActors( Building, Actors );
		Actors.Add( Building );
	}
	// A second loop is needed, because each building has to carry its mark before the first one
	// falls.
	for( AActor* const Actor : Actors )
	{
		// Dismantling one actor may destroy another further down the list. The interface is tested
		// because children are plain actors, and an Execute call on one that lacks the interface
		// would fail an assertion.
		if( IsValid( Actor ) && Actor->GetClass()->ImplementsInterface( UKRDismantleInterface::StaticClass() ) )
		{
			IKRDismantleInterface::Execute_Dismantle( Actor );
		}
	}

	// The entries point to dismantled buildings now, so the list is emptied before the calls below
	// reach other code.
	mBuildables.Empty();
	SetCurrentBlueprint( nullptr );
	mCurrentCost.Empty();
	OnBlueprintCostChanged.Broadcast( mCurrentCost );
}
