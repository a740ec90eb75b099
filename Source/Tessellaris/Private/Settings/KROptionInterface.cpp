/*
 * Gives access to option values by string key and runs bulk operations over the settings of a
 * store. The typed accessors of IKROptionInterface compare the type held in an FVariant with the
 * requested one before they unpack or store it, and log what does not fit. IKROptionInterfaceImpl
 * resolves the key through FindUserSetting on every call and forwards to the
 * UKRUserSettingApplyType it gets. No state is kept here: applied value, display value, pending
 * changes and subscribers are reached through that object. Bulk operations fetch a new list of
 * settings per call.
 */
#include "Settings/KROptionInterface.h"

#include "KRLogCategories.h"
#include "Settings/KROptionsLibrary.h"
#include "Settings/KRUserSetting.h"
#include "Settings/KRUserSettingApplyType.h"
#include "Settings/KRUserSettingCategory.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KROptionInterface )

// ---------------------------------------------------------------------------------------------------------------------
// Typed access

template<typename T> T IKROptionInterface::ReadValue( const FString& key, const FVariant* value, const T& defaultValue ) const
{
	// The stored type has to match T exactly, as nothing is converted. Reading an int32 option as
	// float takes the error branch and returns defaultValue.
	constexpr EVariantTypes Type = TVariantTraits<T>::GetType();
	if( value && value->GetType() == Type )
	{
		return value->GetValue<T>();
	}
	// A null pointer stands for an unknown key. An empty variant is handled alike, so both only
	// warn, while a value of another type is logged as an error.
	if( !value || value->IsEmpty() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Attempt to access non-existent option '%s' on Option Interface '%s'" ), *key, *GetFullNameSafe( _getUObject() ) );
	}
	else
	{
		UE_LOG( LogGame, Error, TEXT( "Attempt to access option '%s' value as type '%d' but it's type was '%d' on Option Interface '%s'" ), *key, int32( Type ),
			int32( value->GetType() ), *GetFullNameSafe( _getUObject() ) );
	}
	return defaultValue;
}

template<typename T> T IKROptionInterface::GetOptionValueTyped( const FString& key, const T& defaultValue ) const
{
	const UKRUserSettingApplyType* const Setting = FindUserSetting( key );
	// GetAppliedValue returns a reference, so its address can be passed on without copying the
	// variant. Null makes ReadValue report the key as missing.
	return ReadValue( key, Setting ? &Setting->GetAppliedValue() : nullptr, defaultValue );
}

template<typename T> T IKROptionInterface::GetOptionDisplayValueTyped( const FString& key, const T& defaultValue ) const
{
	const UKRUserSettingApplyType* const Setting = FindUserSetting( key );
	return ReadValue( key, Setting ? &Setting->GetDisplayValue() : nullptr, defaultValue );
}

template<typename T> void IKROptionInterface::SetOptionValueTyped( const FString& key, const T& value )
{
	// The empty variant passed as default makes an unknown key recognizable: its type matches none
	// of the instantiated types, so the call ends in the warning below and writes nothing.
	const FVariant Current = GetOptionDisplayValue( key, FVariant() );
	constexpr EVariantTypes Type = TVariantTraits<T>::GetType();
	// An option keeps its type for life as far as typed writes go. SetFloatOptionValue on an int32
	// option is logged and dropped, and the old value stays.
	if( Current.GetType() == Type )
	{
		SetOptionValue( key, FVariant( value ) );
	}
	else if( Current.IsEmpty() )
	{
		UE_LOG( LogGame, Warning, TEXT( "Attempt to set non-existent option '%s' on Option Interface '%s'" ), *key, *GetFullNameSafe( _getUObject() ) );
	}
	else
	{
		UE_LOG( LogGame, Error, TEXT( "Attempt to set option '%s' value as type '%d' but it's type was '%d' on Option Interface '%s'" ), *key, int32( Type ),
			int32( Current.GetType() ), *GetFullNameSafe( _getUObject() ) );
	}
}

// The template bodies are defined in this source file, so other translation units can link only
// against the types instantiated here. A further value type needs its own line below, and
// TVariantTraits has to support it.
#define INSTANTIATE_TYPED_ACCESS( Type ) \
	template Type IKROptionInterface::GetOptionValueTyped<Type>( const FString&, const Type& ) const; \
	template Type IKROptionInterface::GetOptionDisplayValueTyped<Type>( const FString&, const Type& ) const; \
	template void IKROptionInterface::SetOptionValueTyped<Type>( const FString&, const Type& );
INSTANTIATE_TYPED_ACCESS( bool )
INSTANTIATE_TYPED_ACCESS( int32 )
INSTANTIATE_TYPED_ACCESS( float )
INSTANTIATE_TYPED_ACCESS( FName )
#undef INSTANTIATE_TYPED_ACCESS

bool IKROptionInterface::GetBoolOptionValue( const FString& cvar ) const { return GetOptionValueTyped<bool>( cvar ); }
// As in the other getters of this group, no default is passed, so an unknown key or a wrong type
// yields the default argument declared with the template.
bool IKROptionInterface::GetBoolUIDisplayValue( const FString& cvar ) const { return GetOptionDisplayValueTyped<bool>( cvar ); }
// The setters deduce T from the argument. The parameter type therefore decides which variant type
// the option must have, and changing it changes the check.
void IKROptionInterface::SetBoolOptionValue( const FString& cvar, bool value ) { SetOptionValueTyped( cvar, value ); }
int32 IKROptionInterface::GetIntOptionValue( const FString& cvar ) const { return GetOptionValueTyped<int32>( cvar ); }
int32 IKROptionInterface::GetIntUIDisplayValue( const FString& cvar ) const { return GetOptionDisplayValueTyped<int32>( cvar ); }
void IKROptionInterface::SetIntOptionValue( const FString& cvar, int32 newValue ) { SetOptionValueTyped( cvar, newValue ); }
FName IKROptionInterface::GetNameOptionValue( const FString& cvar ) const { return GetOptionValueTyped<FName>( cvar ); }
void IKROptionInterface::SetNameOptionValue( const FString& cvar, FName newValue ) { SetOptionValueTyped( cvar, newValue ); }
float IKROptionInterface::GetFloatOptionValue( const FString& cvar ) const { return GetOptionValueTyped<float>( cvar ); }
float IKROptionInterface::GetFloatUIDisplayValue( const FString& cvar ) const { return GetOptionDisplayValueTyped<float>( cvar ); }
void IKROptionInterface::SetFloatOptionValue( const FString& cvar, float newValue ) { SetOptionValueTyped( cvar, newValue ); }

// ---------------------------------------------------------------------------------------------------------------------
// One setting

FVariant IKROptionInterfaceImpl::GetOptionValue( const FString& key, const FVariant& defaultValue ) const
{
	const UKRUserSettingApplyType* const Setting = FindUserSetting( key );
	// Untyped access returns the default for an unknown key without logging. The typed getters do
	// not come through here; they log in ReadValue.
	return Setting ? Setting->GetAppliedValue() : defaultValue;
}

FVariant IKROptionInterfaceImpl::GetOptionDisplayValue( const FString& key, const FVariant& defaultValue ) const
{
	const UKRUserSettingApplyType* const Setting = FindUserSetting( key );
	return Setting ? Setting->GetDisplayValue() : defaultValue;
}

void IKROptionInterfaceImpl::SetOptionValue( const FString& key, const FVariant& value )
{
	// An unknown key is ignored silently, and the variant's type is not compared at this level.
	// SetOptionValueTyped does both checks before it calls this.
	if( UKRUserSettingApplyType* const Setting = FindUserSetting( key ) )
	{
		Setting->SetValue( value );
	}
}

void IKROptionInterfaceImpl::ForceSetOptionValue( const FString& key, const FVariant& value, const UObject* instigator )
{
	if( UKRUserSettingApplyType* const Setting = FindUserSetting( key ) )
	{
		Setting->ForceSetValue( value, true );
	}
}

void IKROptionInterfaceImpl::SubscribeToOptionUpdate( const FString& key, const FOnOptionUpdated& onOptionUpdated )
{
	// The setting has to exist already. For an unknown key the delegate is dropped without a
	// message and is not remembered for a setting that is added later.
	if( UKRUserSettingApplyType* const Setting = FindUserSetting( key ) )
	{
		Setting->AddSubscriber( onOptionUpdated );
	}
}

void IKROptionInterfaceImpl::UnsubscribeToOptionUpdate( const FString& key, const FOnOptionUpdated& onOptionUpdated )
{
	if( UKRUserSettingApplyType* const Setting = FindUserSetting( key ) )
	{
		Setting->RemoveSubscriber( onOptionUpdated );
	}
}

void IKROptionInterfaceImpl::SubscribeToDynamicOptionUpdate( const FString& cvar, const FOptionUpdated& optionUpdatedDelegate )
{
	if( UKRUserSettingApplyType* const Setting = FindUserSetting( cvar ) )
	{
		Setting->AddSubscriber( optionUpdatedDelegate );
	}
}

void IKROptionInterfaceImpl::UnsubscribeToDynamicOptionUpdate( const FString& cvar, const FOptionUpdated& optionUpdatedDelegate )
{
	if( UKRUserSettingApplyType* const Setting = FindUserSetting( cvar ) )
	{
		Setting->RemoveSubscriber( optionUpdatedDelegate );
	}
}

bool IKROptionInterfaceImpl::IsDefaultValueApplied( const FString& key ) const
{
	const UKRUserSettingApplyType* const Setting = FindUserSetting( key );
	// An unknown key counts as not being at its default.
	// UKROptionsValueController::IsOptionEditable relies on this answer for settings that cannot
	// be reversed.
	return Setting && Setting->IsDefaultValueApplied();
}

bool IKROptionInterfaceImpl::HasPendingApplyOptionValue( const FString& cvar ) const
{
	const UKRUserSettingApplyType* const Setting = FindUserSetting( cvar );
	return Setting && Setting->HasPendingChanges();
}

bool IKROptionInterfaceImpl::HasAnyPendingRestartOptionValue( const FString& cvar ) const
{
	const UKRUserSettingApplyType* const Setting = FindUserSetting( cvar );
	// Either kind of restart counts for a single option. GetRequireSessionRestart and
	// GetRequireGameRestart tell the two apart, but over the whole store.
	return Setting && ( Setting->HasGameRestartRequiredChanges() || Setting->HasSessionRestartRequiredChanges() );
}

// ---------------------------------------------------------------------------------------------------------------------
// All settings

static TArray<UKRUserSettingApplyType*> GetAll( const IKROptionInterface& Store )
{
	// The local array is a snapshot, so the loops below do not walk the store's own container
	// while settings react to a call. It holds raw pointers and is meant for immediate use, not
	// for keeping.
	TArray<UKRUserSettingApplyType*> Settings;
	Store.GetAllUserSettings( Settings );
	return Settings;
}

void IKROptionInterfaceImpl::ApplyChanges()
{
	for( UKRUserSettingApplyType* Setting : GetAll( *this ) )
	{
		// There is no filter on HasPendingChanges, so OnApply also reaches settings that have
		// nothing pending.
		Setting->OnApply( true );
	}
}

void IKROptionInterfaceImpl::ResetAllSettingsToDefault()
{
	for( UKRUserSettingApplyType* Setting : GetAll( *this ) )
	{
		Setting->ResetToDefaultValue( false );
	}
}

void IKROptionInterfaceImpl::ResetAllSettingsInCategory( TSubclassOf<UKRUserSettingCategory> category, TSubclassOf<UKRUserSettingCategory> subCategory )
{
	for( UKRUserSettingApplyType* Setting : GetAll( *this ) )
	{
		const UKRUserSetting* const Asset = Setting->UserSetting;
		// A null subCategory stands for the whole category. A null category is no wildcard: it
		// matches just the settings that have no category class.
		if( Asset->CategoryClass.Get() == category.Get() && ( !subCategory || Asset->SubCategoryClass.Get() == subCategory.Get() ) )
		{
			Setting->ResetToDefaultValue( false );
		}
	}
}

void IKROptionInterfaceImpl::RevertUnsavedChanges()
{
	for( UKRUserSettingApplyType* Setting : GetAll( *this ) )
	{
		Setting->ClearPendingChanges();
	}
}

void IKROptionInterfaceImpl::UnsubscribeToAllDynamicOptionUpdate( UObject* boundObject )
{
	for( UKRUserSettingApplyType* Setting : GetAll( *this ) )
	{
		Setting->RemoveObjectAsSubscriber( boundObject );
	}
}

bool IKROptionInterfaceImpl::HasAnyUnsavedOptionValueChanges() const
{
	return GetAll( *this ).ContainsByPredicate( []( const UKRUserSettingApplyType* Setting ) { return Setting->HasPendingChanges(); } );
}

bool IKROptionInterfaceImpl::GetRequireSessionRestart() const
{
	return GetAll( *this ).ContainsByPredicate( []( const UKRUserSettingApplyType* Setting ) { return Setting->HasSessionRestartRequiredChanges(); } );
}

bool IKROptionInterfaceImpl::GetRequireGameRestart() const
{
	return GetAll( *this ).ContainsByPredicate( []( const UKRUserSettingApplyType* Setting ) { return Setting->HasGameRestartRequiredChanges(); } );
}

TArray<FUserSettingCategoryMapping> IKROptionInterfaceImpl::GetCategorizedSettingWidgets( UObject* worldContext, UUserWidget* owningWidget )
{
	TMap<FString, UKRUserSettingApplyType*> Settings;
	for( UKRUserSettingApplyType* Setting : GetAll( *this ) )
	{
		// The menu code looks up the parent of a sub option by its StrId, so GetKey has to return
		// that same string for the two to be linked. Settings are added in the order
		// GetAllUserSettings delivers them, which becomes the order of the rows. A repeated key
		// replaces the earlier setting.
		Settings.Add( Setting->GetKey(), Setting );
	}
	return UKROptionsLibrary::GetCategorizedUserSettingsWidgets( worldContext, owningWidget, this, Settings );
}
