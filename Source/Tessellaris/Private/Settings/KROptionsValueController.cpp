/*
 * Connects the value widget of an options row with the store that holds the value. A controller is
 * initialized either with a setting asset or with plain FOptionRowData, and the accessors prefer
 * the asset and fall back to the row data. Values are read and written through mOptionInterface
 * under the identifier from GetSettingIndentifier, and reads take the display value, not the
 * applied one. For selections, ChangeSelection finds the neighbour of the current entry by name
 * and writes its value to the store.
 */
#include "Settings/KROptionsValueController.h"

#include "Settings/KRDynamicOptionsRow.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingValueSelector.h"
#include "UI/KRKeybinding.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KROptionsValueController )

void UKROptionsValueController::InitValueController(
	const FOptionRowData& optionRowData, UKRDynamicOptionsRow* parentRow, const TScriptInterface<IKROptionInterface>& optionInterface )
{
	// The row data count only while mUserSetting is null, since the accessors ask the asset first.
	mOptionRowData = optionRowData;
	FinishInit( parentRow, optionInterface );
}

void UKROptionsValueController::InitValueController(
	UKRUserSetting* userSetting, UKRDynamicOptionsRow* parentRow, const TScriptInterface<IKROptionInterface>& optionInterface )
{
	mUserSetting = userSetting;
	FinishInit( parentRow, optionInterface );
}

void UKROptionsValueController::FinishInit( UKRDynamicOptionsRow* parentRow, const TScriptInterface<IKROptionInterface>& optionInterface )
{
	mParentOptionRow = parentRow;
	mOptionInterface = optionInterface;
	mIsDynamicOption = true;
	// This comes last so that implementations find the data source, the parent row and the
	// interface already set.
	OnInitValueController();
}

void UKROptionsValueController::NativeConstruct()
{
	Super::NativeConstruct();
	// NativeConstruct can run again when the widget is put back on screen, so the update handler
	// has to cope with calls that no value change has caused.
	OnOptionValueUpdated();
}

// ---------------------------------------------------------------------------------------------------------------------
// The option

FOptionRowData UKROptionsValueController::GetOptionRowData() const { return mUserSetting ? mUserSetting->ToOptionRowData() : mOptionRowData; }

FString UKROptionsValueController::GetSettingIndentifier() const { return mUserSetting ? mUserSetting->StrId : mOptionRowData.ConsoleVariable; }

EOptionType UKROptionsValueController::GetOptionType() const
{
	// An asset without a value selector cannot name a type, so the row data answer here even
	// though mUserSetting is set.
	return mUserSetting && mUserSetting->ValueSelector ? mUserSetting->ValueSelector->GetOptionType() : mOptionRowData.OptionType;
}

const UKRUserSetting_IntSelector* UKROptionsValueController::GetIntSelector() const
{
	// Null means that there is no asset or that it uses another kind of selector. Callers take it
	// as the sign to fall back.
	return mUserSetting ? Cast<UKRUserSetting_IntSelector>( mUserSetting->ValueSelector ) : nullptr;
}

bool UKROptionsValueController::IsOptionEditable() const
{
	if( !mUserSetting || !mOptionInterface )
	{
		// Without an asset or a store there is no rule to check, so the option counts as editable.
		return true;
	}
	const FString& Key = mUserSetting->StrId;
	if( !mOptionInterface->IsOptionEditable( Key ) )
	{
		return false;
	}
	if( mUserSetting->HasEditabilityDisqualifier( ESettingEditabilityDisqualifier::USED_NonReversible ) )
	{
		// Such a setting can be changed only while its default is applied. Once another value has
		// been applied, it stays locked.
		return mOptionInterface->IsDefaultValueApplied( Key );
	}
	const UKRUserSetting_IntSelector* const Selector = GetIntSelector();
	// Locking needs both flags. With the values 0, 1 and 5, the option is locked while 5 is
	// displayed and can be edited at 0 or 1.
	const bool CanBeLocked = Selector && Selector->BlockLastIndexFromManualSelection && Selector->LockLastIndexWhenSelected;
	return !CanBeLocked || Selector->IntegerSelectionValues.IsEmpty()
		|| mOptionInterface->GetIntUIDisplayValue( Key ) != Selector->IntegerSelectionValues.Last().Value;
}

bool UKROptionsValueController::GetBoolOptionValue() const { return mOptionInterface && mOptionInterface->GetBoolUIDisplayValue( GetSettingIndentifier() ); }

bool UKROptionsValueController::IsPendingApply_Implementation()
{
	return mOptionInterface && mOptionInterface->HasPendingApplyOptionValue( GetSettingIndentifier() );
}

bool UKROptionsValueController::IsPendingRestart_Implementation()
{
	return mOptionInterface && mOptionInterface->HasAnyPendingRestartOptionValue( GetSettingIndentifier() );
}

// These are the fallbacks for widgets that do not override the events: nothing is clickable and no
// key hint is handled.
void UKROptionsValueController::OnOptionReverted_Implementation() {}
bool UKROptionsValueController::ShouldBeClickable_Implementation() { return false; }
bool UKROptionsValueController::HandleActivateDetails_Implementation( FKRKeyHint& keyHint ) { return false; }
bool UKROptionsValueController::HandleResetValueDetails_Implementation( FKRKeyHint& keyHint ) { return false; }

// ---------------------------------------------------------------------------------------------------------------------
// Selections

/** Returns the name of the entry with the value; empty if there is none. */
template<typename EntryType, typename ValueType> static FText FindSelectionName( const TArray<EntryType>& entries, ValueType value )
{
	// The comparison is exact, for floats too. A displayed 0.5001 does not find an entry of 0.5
	// and gives an empty text.
	const EntryType* const Entry = entries.FindByPredicate( [ value ]( const EntryType& entry ) { return entry.Value == value; } );
	return Entry ? Entry->Name : FText::GetEmpty();
}

template<typename EntryType> static bool CanSelectEntry( const TArray<EntryType>& entries, bool isLastBlocked, int32 index )
{
	// The index check comes first, so Last is not called on an empty array.
	return entries.IsValidIndex( index ) && !( isLastBlocked && entries.Last().Value == index );
}

/** Returns the neighbour of the entry with the name, or null if there is none that can be selected. */
template<typename EntryType>
static const EntryType* FindNextSelection( const UKROptionsValueController& controller, const TArray<EntryType>& entries, const FText& name, bool isForward )
{
	// The entry is found by its displayed name, so with duplicate names the first one counts. An
	// unknown name gives INDEX_NONE and thereby no neighbour.
	const int32 Index = entries.IndexOfByPredicate( [ &name ]( const EntryType& entry ) { return entry.Name.EqualTo( name ); } );
	const int32 Next = isForward ? Index + 1 : Index - 1;
	// There is no wrap-around: going back from index 0 asks for -1, which CanSelectIndex refuses.
	// It checks the controller's own list, so entries must be that same list. The result points
	// into entries and is valid only as long as they are.
	return Index != INDEX_NONE && controller.CanSelectIndex( Next ) ? &entries[ Next ] : nullptr;
}

TArray<FIntegerSelection> UKROptionsValueController::GetIntegerSelectionValues() const
{
	if( const UKRUserSetting_IntSelector* const Selector = GetIntSelector() )
	{
		return Selector->IntegerSelectionValues;
	}
	if( const UKRUserSetting_EnumSelector* const Selector = mUserSetting ? Cast<UKRUserSetting_EnumSelector>( mUserSetting->ValueSelector ) : nullptr )
	{
		// The call requires this output, but only the values matter here.
		// UKRUserSetting::ToOptionRowData is the place that uses the index.
		int32 DefaultIndex;
		return Selector->GetIntegerSelectionValues( DefaultIndex );
	}
	return mOptionRowData.IntegerSelectionValues;
}

bool UKROptionsValueController::GetBlockLastIndexFromManualSelection() const
{
	const UKRUserSetting_IntSelector* const Selector = GetIntSelector();
	return Selector ? Selector->BlockLastIndexFromManualSelection : mOptionRowData.BlockLastIndexFromManualSelection;
}

bool UKROptionsValueController::CanSelectIndex( int32 index ) const
{
	switch( GetOptionType() )
	{
	case EOptionType::OT_IntegerSelection: return CanSelectEntry( GetIntegerSelectionValues(), GetBlockLastIndexFromManualSelection(), index );
	// Float selections have no asset counterpart here, so both the entries and the block flag come
	// from the row data.
	case EOptionType::OT_FloatSelection: return CanSelectEntry( mOptionRowData.FloatSelectionValues, mOptionRowData.BlockLastIndexFromManualSelection, index );
	default: return false;
	}
}

FText UKROptionsValueController::GetCurrentSelectionText() const
{
	if( !mOptionInterface )
	{
		return FText::GetEmpty();
	}
	switch( GetOptionType() )
	{
	case EOptionType::OT_IntegerSelection:
		return FindSelectionName( GetIntegerSelectionValues(), mOptionInterface->GetIntUIDisplayValue( GetSettingIndentifier() ) );
	case EOptionType::OT_FloatSelection:
		return FindSelectionName( mOptionRowData.FloatSelectionValues, mOptionInterface->GetFloatUIDisplayValue( GetSettingIndentifier() ) );
	default: return FText::GetEmpty();
	}
}

bool UKROptionsValueController::ChangeSelection( FText currentKey, bool incrementSelection )
{
	if( !mOptionInterface )
	{
		return false;
	}
	if( GetOptionType() == EOptionType::OT_IntegerSelection )
	{
		// The local copy has to outlive Next, which points into it.
		const TArray<FIntegerSelection> Values = GetIntegerSelectionValues();
		if( const FIntegerSelection* const Next = FindNextSelection( *this, Values, currentKey, incrementSelection ) )
		{
			mOptionInterface->SetIntOptionValue( GetSettingIndentifier(), Next->Value );
			// True means that a neighbour was found and passed on. It does not confirm that the
			// store took the value.
			return true;
		}
	}
	else if( const FFloatSelection* const Next = FindNextSelection( *this, mOptionRowData.FloatSelectionValues, currentKey, incrementSelection ) )
	{
		mOptionInterface->SetFloatOptionValue( GetSettingIndentifier(), Next->Value );
		return true;
	}
	// Types other than the two selections also end here, because CanSelectIndex refuses every
	// index for them.
	return false;
}
