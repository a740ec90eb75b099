/*
 * Keeps one player's state across the network: which properties replicate and to whom, what is set
 * up when play begins, and what passes to a replacement state. Setup is reached from both
 * BeginPlay and ClientInitialize, because on a client the state and its controller come together
 * in no fixed order. Duplicate makes a replacement, which CopyProperties fills before mOnReplaced
 * is broadcast. Lookups go from the state to its controller, then to the HUD and the game UI, and
 * give null when a link is missing. Session membership has a server half and a client half that
 * share one lookup of the session.
 */
#include "Player/KRPlayerState.h"

#include "Blueprint/UserWidget.h"
#include "Buildables/KRFactoryClipboard.h"
#include "Character/KRCharacterPlayer.h"
#include "CommonUserSubsystem.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/GameStateBase.h"
#include "Inventory/KRInventoryComponent.h"
#include "LocalUserInfo.h"
#include "Map/KRMapArea.h"
#include "Narrative/KRMessage.h"
#include "Net/UnrealNetwork.h"
#include "Online/KROnlineAccounts.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematic.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Resources/KRItemCategory.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "WheeledVehicles/KRDriveablePawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerState )

AKRPlayerState::AKRPlayerState()
{
	NetUpdateFrequency = 10.f;
	// With the registered list in use, the engine replicates just the sub-objects that were added
	// through AddReplicatedSubObject. A hotbar or shortcut that is not registered does not reach
	// the clients, which is why the hotbar code registers each one as it appears.
	bReplicateUsingRegisteredSubObjectList = true;
	mShoppingListComponent = CreateDefaultSubobject<UKRShoppingListComponent>( TEXT( "ShoppingListComponent" ) );
	// Lets server and client refer to the component by its name, even before BeginPlay turns its
	// replication on.
	mShoppingListComponent->SetNetAddressable();
}

void AKRPlayerState::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );

	// REPNOTIFY_Always runs the notify for a received update even when the value equals the local
	// one. OnRep_PlayerHotbars holds its announcement back while an entry is still null, so it
	// depends on being called again later.
	DOREPLIFETIME_CONDITION_NOTIFY( AKRPlayerState, mPlayerHotbars, COND_None, REPNOTIFY_Always );
	DOREPLIFETIME( AKRPlayerState, mCurrentHotbarIndex );
	DOREPLIFETIME( AKRPlayerState, mSlotNum );
	DOREPLIFETIME( AKRPlayerState, mPlayerColorData );
	DOREPLIFETIME( AKRPlayerState, mPlayerRules );
	DOREPLIFETIME( AKRPlayerState, mIsServerAdmin );
	DOREPLIFETIME( AKRPlayerState, mVisitedAreas );
	DOREPLIFETIME( AKRPlayerState, mCustomColorData );
	DOREPLIFETIME( AKRPlayerState, mPlayerCustomizationData );

	// The machines of other players do not receive these four, so code that handles a remote
	// player's state on a client cannot rely on them.
	DOREPLIFETIME_CONDITION( AKRPlayerState, mNewRecipes, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mPlayedMessages, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mNumArmSlots, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mPlayerSpecificSchematics, COND_OwnerOnly );

	// The owning client changes these itself, so it needs the server's values only when it joins.
	DOREPLIFETIME_CONDITION( AKRPlayerState, mBuildableSubCategoryDefaultMatDesc, COND_InitialOnly );
	// After the first replication, a change made on the server alone does not reach the client. A
	// setter for such a property must therefore write the local value as well as call the server,
	// as SetOnlyShowAffordableRecipes does.
	DOREPLIFETIME_CONDITION( AKRPlayerState, mMaterialSubCategoryDefaultMatDesc, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mShoppingListSettings, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mRememberedFirstTimeEquipmentClasses, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mOnlyShowAffordableRecipes, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mTakeFromInventoryBeforeCentralStorage, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mCentralStorageInventoryWidgetExpanded, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mCollapsedItemCategories, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mFilteredOutMapTypes, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mFilteredOutCompassTypes, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mCollapsedMapCategories, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mCollapsedCustomMapCategories, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mNumObservedInventorySlots, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mFavoriteShopSchematics, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mPrivateTodoList, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mShoppingListComponent, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mOpenedWidgetsPersistent, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mCentralStoragePinnedItems, COND_InitialOnly );
}

void AKRPlayerState::BeginPlay()
{
	Super::BeginPlay();
	SetupPlayerRules();
	if( HasAuthority() )
	{
		SetupPlayerSettings();
		FetchImportantMessages();
		// Hotbars that are already there are kept and only announced. Clients skip this block and
		// get theirs by replication, announced from OnRep_PlayerHotbars.
		if( mPlayerHotbars.IsEmpty() )
		{
			CreateDefaultHotbars();
		}
		else
		{
			mOnHotbarsAvailable.Broadcast();
		}
		if( IsValid( mShoppingListComponent ) )
		{
			mShoppingListComponent->SetIsReplicated( true );
		}
		if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
		{
			Statistics->FollowPlayerState( this );
		}
	}
	if( HasLocalNetOwner() )
	{
		// SetupLocalPlayer calls this too when ClientInitialize comes after BeginPlay, so the
		// function has to bear repeated calls.
		ListenForSchematicPurchased();
	}
	// Zero stands for not yet observed. A character with 30 slots makes it 30; with no character
	// the optional is unset, Get( 0 ) gives 0 and the count stays unobserved. A count other than
	// zero is left as it is.
	if( mNumObservedInventorySlots == 0 )
	{
		mNumObservedInventorySlots = GetNumPawnInventorySlots().Get( 0 );
	}
}

void AKRPlayerState::ClientInitialize( AController* controller )
{
	Super::ClientInitialize( controller );
	if( HasActorBegunPlay() )
	{
		SetupLocalPlayer();
	}
	else
	{
		// BeginPlay is still to come and will set up the rules and the purchase listener. On a
		// client it does not call SetupPlayerSettings, though, so that step has to happen here.
		SetupPlayerSettings();
	}
	mShoppingListComponent->SetupPendingShoppingListObjects();
	RegisterPlayerWithSessionRemote();
}

void AKRPlayerState::SetupLocalPlayer()
{
	// BeginPlay does the same, but the state may begin play before it has met its local controller.
	if( HasActorBegunPlay() && HasLocalNetOwner() )
	{
		SetupPlayerRules();
		SetupPlayerSettings();
		ListenForSchematicPurchased();
	}
}

// Super::Duplicate spawns the new state and has CopyProperties fill it, so the statistics and the
// listeners of mOnReplaced meet a replacement that already holds the player's data. If the spawn
// fails, the cast of null gives null, nobody is told, and the caller receives null.
APlayerState* AKRPlayerState::Duplicate()
{
	APlayerState* const Copy = Super::Duplicate();
	if( AKRPlayerState* const Replacement = Cast<AKRPlayerState>( Copy ) )
	{
		if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
		{
			Statistics->ReplacePlayerState( this, Replacement );
		}
		mOnReplaced.Broadcast( Replacement );
	}
	return Copy;
}

// The plain assignments run no notify function and broadcast nothing. A new member that must
// outlive the replacement of the state needs its own line here. A target of another class gets
// just what Super copies.
void AKRPlayerState::CopyProperties( APlayerState* playerState )
{
	Super::CopyProperties( playerState );
	AKRPlayerState* const Target = Cast<AKRPlayerState>( playerState );
	if( !Target )
	{
		return;
	}
	Target->mInventoryToRespawnWith = mInventoryToRespawnWith;
	Target->mCurrentHotbarIndex = mCurrentHotbarIndex;
	Target->mBuildableSubCategoryDefaultMatDesc = mBuildableSubCategoryDefaultMatDesc;
	Target->mMaterialSubCategoryDefaultMatDesc = mMaterialSubCategoryDefaultMatDesc;
	Target->mNewRecipes = mNewRecipes;
	Target->mSlotNum = mSlotNum;
	Target->mPlayerRules = mPlayerRules;
	Target->mOwnedPawn = mOwnedPawn;
	Target->mHasReceivedInitialItems = mHasReceivedInitialItems;
	Target->mVisitedAreas = mVisitedAreas;
	Target->mCustomColorData = mCustomColorData;
	Target->mShoppingListSettings = mShoppingListSettings;
	Target->mPlayerCustomizationData = mPlayerCustomizationData;
	Target->mClientIdentityInfo = mClientIdentityInfo;
	Target->mPlayedMessages = mPlayedMessages;
	Target->mRememberedFirstTimeEquipmentClasses = mRememberedFirstTimeEquipmentClasses;
	Target->mNumArmSlots = mNumArmSlots;
	Target->mOnlyShowAffordableRecipes = mOnlyShowAffordableRecipes;
	Target->mTakeFromInventoryBeforeCentralStorage = mTakeFromInventoryBeforeCentralStorage;
	Target->mCentralStorageInventoryWidgetExpanded = mCentralStorageInventoryWidgetExpanded;
	Target->mCollapsedItemCategories = mCollapsedItemCategories;
	Target->mFilteredOutMapTypes = mFilteredOutMapTypes;
	Target->mFilteredOutCompassTypes = mFilteredOutCompassTypes;
	Target->mCollapsedMapCategories = mCollapsedMapCategories;
	Target->mCollapsedCustomMapCategories = mCollapsedCustomMapCategories;
	Target->mNumObservedInventorySlots = mNumObservedInventorySlots;
	Target->mFavoriteShopSchematics = mFavoriteShopSchematics;
	Target->mPrivateTodoList = mPrivateTodoList;
	Target->mOpenedWidgetsPersistent = mOpenedWidgetsPersistent;
	Target->mPlayerSpecificSchematics = mPlayerSpecificSchematics;
	Target->mCentralStoragePinnedItems = mCentralStoragePinnedItems;
	Target->mShoppingListComponent->CopyShoppingListComponent( mShoppingListComponent );

	// The target has begun play, and so has made hotbars of its own.
	for( int32 Index = 0; Index < mPlayerHotbars.Num(); ++Index )
	{
		if( UKRPlayerHotbar* const Hotbar = Target->GetHotbarAtIndex( Index ) )
		{
			// The contents are copied and not the pointer, because a hotbar has the state that
			// made it as its outer, and RepairLoadedHotbars drops hotbars with a different one. If
			// this state has 10 hotbars and the target 8, indices 8 and 9 find no counterpart and
			// are left out.
			Hotbar->CopyFromHotbar( mPlayerHotbars[ Index ] );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The player

FString AKRPlayerState::GetUserID() const
{
	FString UserId;
	// Just an id in the V1 form is turned into text; an invalid id or one in the V2 form gives an
	// empty string. GetOnlineSessionForMembership asks for V2 instead, so one id cannot serve
	// both.
	if( GetUniqueId().IsValid() && GetUniqueId().IsV1() )
	{
		EOSId::GetEpicUserId( GetUniqueId(), UserId );
	}
	return UserId;
}

AKRPlayerController* AKRPlayerState::GetOwningController() const
{
	if( !GetWorld() )
	{
		return nullptr;
	}
	// A client has controllers for its own local players only. There, the state of a remote player
	// finds none, and GetHUD and GetGameUI return null for it as well.
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		AKRPlayerController* const Controller = Cast<AKRPlayerController>( It->Get() );
		if( IsValid( Controller ) && Controller->PlayerState == this )
		{
			return Controller;
		}
	}
	return nullptr;
}

AKRHUD* AKRPlayerState::GetHUD() const
{
	const AKRPlayerController* const Controller = GetOwningController();
	return Controller ? Controller->GetHUD<AKRHUD>() : nullptr;
}

UKRGameUI* AKRPlayerState::GetGameUI() const
{
	const AKRHUD* const HUD = GetHUD();
	return HUD ? HUD->GetGameUI() : nullptr;
}

bool AKRPlayerState::IsInPlayerArray() const
{
	const AGameStateBase* const GameState = GetWorld() ? GetWorld()->GetGameState() : nullptr;
	return GameState && GameState->PlayerArray.Contains( this );
}

TOptional<int32> AKRPlayerState::GetNumPawnInventorySlots() const
{
	const AKRCharacterPlayer* const Character = GetPawn<AKRCharacterPlayer>();
	// An unset result tells the caller that there was no character inventory to ask, for example
	// while the pawn is a vehicle, which a plain 0 could not express.
	return Character && Character->GetInventory() ? TOptional<int32>( Character->GetInventory()->GetSizeLinear() ) : TOptional<int32>();
}

void AKRPlayerState::SetIsServerAdmin( bool isAdmin )
{
	if( mIsServerAdmin != isAdmin )
	{
		mIsServerAdmin = isAdmin;
		// Replication runs the notify on clients only, so the setter calls it to inform listeners
		// on this machine.
		OnRep_IsServerAdmin();
	}
}

void AKRPlayerState::OnRep_IsServerAdmin() { mOnAdminStateChanged.Broadcast( this, mIsServerAdmin ); }

void AKRPlayerState::SetPlayerColorData( const FPlayerColorData& newColorData )
{
	mPlayerColorData = newColorData;
	Native_OnPlayerColorDataUpdated();
}

void AKRPlayerState::Native_OnPlayerColorDataUpdated()
{
	if( HasAuthority() )
	{
		UpdateOwningPawnActorRepresentation();
	}
	// While the player drives, the pawn is the vehicle and not the character, so the character has
	// to be reached through the driver.
	const AKRDriveablePawn* const Vehicle = GetPawn<AKRDriveablePawn>();
	if( AKRCharacterPlayer* const Character = Vehicle ? Vehicle->GetDriver() : GetPawn<AKRCharacterPlayer>() )
	{
		Character->UpdatePlayerStatus();
	}
	mOnColorDataUpdated.Broadcast( this );
}

void AKRPlayerState::UpdateOwningPawnActorRepresentation()
{
	// This cast finds classes that implement the interface in C++. A pawn that adds it in
	// Blueprint gives null and is skipped, as is a missing pawn.
	if( IKRActorRepresentationInterface* const Represented = Cast<IKRActorRepresentationInterface>( GetPawn() ) )
	{
		Represented->UpdateRepresentation();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The online session

USessionInformation* AKRPlayerState::GetOnlineSessionForMembership() const
{
	const UGameInstance* const GameInstance = GetGameInstance();
	// The session comes from this machine's first local player, not from the player whom this
	// state describes, since that is the session to which the others are added. Standalone play,
	// an id that is not V2, or a gap between game instance and session gives null, and callers
	// then do nothing.
	if( GetNetMode() == NM_Standalone || !GetUniqueId().IsV2() || !GameInstance )
	{
		return nullptr;
	}
	const UCommonUserSubsystem* const Users = GameInstance->GetSubsystem<UCommonUserSubsystem>();
	const ULocalUserInfo* const User = Users ? Users->GetUserInfoForLocalPlayer( GameInstance->GetFirstGamePlayer() ) : nullptr;
	return IsValid( User ) && IsValid( User->GetGameSession() ) ? User->GetGameSession() : nullptr;
}

// The invite flag makes no difference. On a client the call ends at the net mode test, and the
// member is added from ClientInitialize instead.
void AKRPlayerState::RegisterPlayerWithSession( bool wasFromInvite ) { RegisterPlayerWithSessionAuthoritative(); }

void AKRPlayerState::RegisterPlayerWithSessionAuthoritative()
{
	// Dedicated and listen servers both pass this test. RegisterPlayerWithSessionRemote requires
	// NM_Client, so a machine takes one of the two paths and not both.
	if( USessionInformation* const Session = GetOnlineSessionForMembership(); Session && GetNetMode() != NM_Client )
	{
		Session->AddSessionMember( this );
	}
}

void AKRPlayerState::RegisterPlayerWithSessionRemote()
{
	if( USessionInformation* const Session = GetOnlineSessionForMembership(); Session && GetNetMode() == NM_Client )
	{
		Session->AddSessionMember( this );
	}
}

void AKRPlayerState::UnregisterPlayerWithSession()
{
	// There is no net mode test here, so server and clients each remove the member from their own
	// session object.
	if( USessionInformation* const Session = GetOnlineSessionForMembership() )
	{
		Session->RemoveSessionMember( this );
	}
}
