/*
 * Holds one user setting's value while the program runs and decides when a new choice takes
 * effect. SetValue only stages a choice in PendingValue; OnApply moves it to AppliedValue, and
 * ForceSetValue, LoadValue and ResetToDefaultValue bypass that staging. Incoming values go through
 * TakeOwnType, which keeps the setting's variant type stable, except that OverrideDefaultValue
 * does its own stricter type check. After a change the console variable, the subscribers and the
 * options row are told separately, so each method picks whom to tell and in which order.
 * bHasUserValue separates a user's choice from a default and decides what gets saved.
 */
#include "Settings/KRUserSettingApplyType.h"

#include "KRLogCategories.h"
#include "Settings/KRDynamicOptionsRow.h"
#include "Settings/KRUserSetting.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUserSettingApplyType )

// GetValueToSave returns a reference, so the empty answer needs an object that outlives the call.
static const FVariant NoValue;

// Builds the apply type that the setting names. A setting that names none gives null silently,
// while a class that cannot be loaded gives null with a warning, so callers must handle null. The
// load blocks until the class is there.
UKRUserSettingApplyType* UKRUserSettingApplyType::GetUserSettingApplyType( IKROptionInterface* owner, UKRUserSetting* setting )
{
	if( setting->ApplyType.IsNull() )
	{
		return nullptr;
	}
	UClass* const Class = setting->ApplyType.LoadSynchronous();
	if( !Class )
	{
		UE_LOG( LogUserSetting, Warning, TEXT( "The setting '%s' is left out: '%s' is no apply type" ), *setting->StrId, *setting->ApplyType.ToString() );
		return nullptr;
	}
	// The store becomes the outer because GetOwnerOptionInterface finds it that way. An outer does
	// not keep its inner objects alive, so the caller must hold the result in a reference that the
	// garbage collector sees.
	UKRUserSettingApplyType* const ApplyType = NewObject<UKRUserSettingApplyType>( owner->_getUObject(), Class );
	ApplyType->Init( setting );
	return ApplyType;
}

// Must run before other calls, since GetKey and most methods read UserSetting. The order inside
// matters too: registering the console variable takes its type and first value from AppliedValue.
void UKRUserSettingApplyType::Init( UKRUserSetting* setting )
{
	UserSetting = setting;
	DefaultValue = setting->GetDefaultValue();
	AppliedValue = DefaultValue;
	TryRegisterCvarValue();
}

// Relies on the outer that GetUserSettingApplyType passed to NewObject; an object created under an
// outer that is no option store breaks here.
IKROptionInterface* UKRUserSettingApplyType::GetOwnerOptionInterface() const { return CastChecked<IKROptionInterface>( GetOuter() ); }

const FString& UKRUserSettingApplyType::GetKey() const { return UserSetting->StrId; }

void UKRUserSettingApplyType::SetOptionRowWidget( UKRDynamicOptionsRow* row ) { OptionRowWidget = row; }

UKRDynamicOptionsRow* UKRUserSettingApplyType::GetOptionRowWidget() const { return OptionRowWidget.Get(); }

// The row exists only while something displays the setting, so this and the two methods below do
// nothing without one.
void UKRUserSettingApplyType::TellRowOfNewValue() const
{
	if( UKRDynamicOptionsRow* const Row = GetOptionRowWidget() )
	{
		Row->OnOptionValueUpdated();
	}
}

void UKRUserSettingApplyType::TellRowOfRestart() const
{
	if( UKRDynamicOptionsRow* const Row = GetOptionRowWidget() )
	{
		Row->UpdatePendingIconsVisibilty();
	}
}

void UKRUserSettingApplyType::TellRowOfReset() const
{
	if( UKRDynamicOptionsRow* const Row = GetOptionRowWidget() )
	{
		Row->OnOptionReverted();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Types of values

/** What reads back as itself: neither cut short nor out of range. */
template<typename T> static bool Holds( const FVariant& Value )
{
	return Value.GetType() == TVariantTraits<T>::GetType() && FVariant( Value.GetValue<T>() ) == Value;
}

// Turns a bool, int32 or finite float into the wanted type by way of a double, which holds each of
// them exactly. The result says whether the value was accepted, but out_value may be filled even
// on false: 2.5 as Int32 leaves 2 and returns false. ConvertSettingValue in the library builds on
// that. Other types pass only when they already have the wanted type.
bool UKRUserSettingApplyType::ConvertValue( const FVariant& value, EVariantTypes type, FVariant& out_value )
{
	double Number;
	if( Holds<bool>( value ) )
	{
		Number = value.GetValue<bool>();
	}
	else if( Holds<int32>( value ) )
	{
		Number = value.GetValue<int32>();
	}
	else if( value.GetType() == EVariantTypes::Float && value.GetSize() == sizeof( float ) && FMath::IsFinite( value.GetValue<float>() ) )
	{
		Number = value.GetValue<float>();
	}
	else
	{
		// A name, for example, is nothing but a name.
		out_value = value;
		// A number that lands here failed its check above, such as an infinite float, and is
		// refused even if its type matches.
		const bool IsNumber = value.GetType() == EVariantTypes::Bool || value.GetType() == EVariantTypes::Int32 || value.GetType() == EVariantTypes::Float;
		return !IsNumber && value.GetType() == type;
	}

	switch( type )
	{
	case EVariantTypes::Bool: out_value = FVariant( Number != 0.0 ); return true;
	case EVariantTypes::Int32:
		// Clamping first keeps the cast defined: 3000000000.0 becomes 2147483647, and the
		// comparison below then reports the loss.
		out_value = FVariant( int32( FMath::Clamp<double>( Number, MIN_int32, MAX_int32 ) ) );
		return out_value.GetValue<int32>() == Number;
	// A float passes through untouched. An int32 may lose precision and is still accepted:
	// 16777217 becomes 16777216.
	case EVariantTypes::Float: out_value = value.GetType() == EVariantTypes::Float ? value : FVariant( float( Number ) ); return true;
	default: return false;
	}
}

// Gatekeeper for new values: converts to the setting's own type, or logs an error and returns
// false, in which case callers leave their state as it is. For an int32 setting 3.0 is taken as 3,
// while 2.5 is refused.
bool UKRUserSettingApplyType::TakeOwnType( const FVariant& value, FVariant& out_value ) const
{
	// A setting without a default has the type of the first value that it gets.
	const EVariantTypes Type = DefaultValue.IsEmpty() ? AppliedValue.GetType() : DefaultValue.GetType();
	if( ConvertValue( value, Type == EVariantTypes::Empty ? value.GetType() : Type, out_value ) )
	{
		return true;
	}
	UE_LOG( LogUserSetting, Error, TEXT( "User setting (%s) keeps %s: %s (type %d) is no value of type %d" ), *GetKey(), *VariantAsString( AppliedValue ),
		*VariantAsString( value ), int32( value.GetType() ), int32( Type ) );
	return false;
}

// Text that is no number is not an error: it reads as 0 and still returns true. False means only
// that the type has no text form here, and out_value is then untouched.
bool UKRUserSettingApplyType::StringAsVariant( const FString& text, EVariantTypes type, FVariant& out_value )
{
	switch( type )
	{
	case EVariantTypes::Empty: out_value = FVariant(); return true;
	case EVariantTypes::Bool: out_value = FVariant( FCString::ToBool( *text ) ); return true;
	case EVariantTypes::Float: out_value = FVariant( FCString::Atof( *text ) ); return true;
	case EVariantTypes::Int32: out_value = FVariant( int32( FCString::Strtoi( *text, nullptr, 10 ) ) ); return true;
	default: return false;
	}
}

FString UKRUserSettingApplyType::VariantAsString( const FVariant& value )
{
	switch( value.GetType() )
	{
	case EVariantTypes::Empty: return TEXT( "Empty" );
	case EVariantTypes::Bool: return value.GetValue<bool>() ? TEXT( "True" ) : TEXT( "False" );
	case EVariantTypes::Float: return FString::SanitizeFloat( value.GetValue<float>(), 1 );
	case EVariantTypes::Int32: return FString::FromInt( value.GetValue<int32>() );
	default: return TEXT( "Unsupported" );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Values

/** A slider gives slightly other numbers for the same place. */
static bool IsUnchanged( const FVariant& NewValue, const FVariant& Current )
{
	// Two floats count as equal up to a distance of 0.001, so 0.5 and 0.5004 are the same place.
	// Other types must match exactly.
	if( NewValue.GetType() == EVariantTypes::Float && Current.GetType() == EVariantTypes::Float )
	{
		return FMath::Abs( NewValue.GetValue<float>() - Current.GetValue<float>() ) <= 0.001f;
	}
	return NewValue == Current;
}

void UKRUserSettingApplyType::SetValue( const FVariant& value )
{
	// A different type is only reported here. TakeOwnType decides whether the value can still be
	// used after conversion.
	if( value.GetType() != AppliedValue.GetType() )
	{
		UE_LOG( LogUserSetting, Error,
			TEXT( "Attempt to set pending value of User Setting '%s' on Option Interface '%s' to value '%s' (Type: %d), but it's type is %d" ), *GetKey(),
			*GetFullName( GetOuter() ), *VariantAsString( value ), int32( value.GetType() ), int32( AppliedValue.GetType() ) );
	}
	FVariant NewValue;
	// The comparison counts only while nothing is pending. Otherwise the user could not go back:
	// with 2 applied and 3 pending, choosing 2 must replace the 3. PendingValue then equals
	// AppliedValue, which HasPendingChanges reports as no change.
	if( !TakeOwnType( value, NewValue ) || ( PendingValue.IsEmpty() && IsUnchanged( NewValue, GetPendingAppliedValue() ) ) )
	{
		return;
	}
	UE_LOG( LogUserSetting, Verbose, TEXT( "User setting (%s) changed pending value from %s to %s" ), *GetKey(), *VariantAsString( PendingValue ),
		*VariantAsString( NewValue ) );
	PendingValue = NewValue;
	TellRowOfNewValue();
	TellRowOfRestart();
}

// Makes the pending value the applied one and returns whether that changed anything. The row hears
// of the apply in either case, but the console variable and the subscribers only hear of a real
// change.
bool UKRUserSettingApplyType::OnApply( bool markUserValue )
{
	if( UKRDynamicOptionsRow* const Row = GetOptionRowWidget() )
	{
		Row->OnOptionApplied();
	}
	const bool HasChanged = !PendingValue.IsEmpty() && PendingValue != AppliedValue;
	if( HasChanged )
	{
		UE_LOG( LogUserSetting, Verbose, TEXT( "User setting (%s) changed applied value from %s to %s" ), *GetKey(), *VariantAsString( AppliedValue ),
			*VariantAsString( PendingValue ) );
		// Has to come before the two calls below, which pass on what GetAppliedValue returns.
		AppliedValue = PendingValue;
		TryUpdateCvarValue();
		NotifySubscribers();
		bHasUserValue |= markUserValue;
	}
	// Also drops a pending value that equals the applied one. The row is refreshed only
	// afterwards, so that it no longer finds the choice pending.
	PendingValue.Empty();
	if( HasChanged )
	{
		TellRowOfNewValue();
	}
	return HasChanged;
}

// Sets the applied value without the pending step. It leaves bHasUserValue alone, so a forced
// value is not saved as the user's choice and a later OverrideDefaultValue may replace it;
// LoadValue sets the flag itself.
void UKRUserSettingApplyType::ForceSetValue( const FVariant& value, bool clearPending )
{
	FVariant NewValue;
	if( !TakeOwnType( value, NewValue ) )
	{
		return;
	}
	UE_LOG( LogUserSetting, Verbose, TEXT( "User setting (%s) Force set value from %s to %s" ), *GetKey(), *VariantAsString( AppliedValue ),
		*VariantAsString( NewValue ) );
	// Remembered before anything changes, because dropping the pending value can alter what
	// GetAppliedValue returns even when AppliedValue stays the same. Subscribers must hear of that
	// as well.
	const FVariant Known = GetAppliedValue();
	const bool DropsPending = clearPending && !PendingValue.IsEmpty();
	if( DropsPending )
	{
		PendingValue.Empty();
	}
	// Subscribers may force the same value again: it must not reach them twice.
	const bool HasChanged = NewValue != AppliedValue;
	AppliedValue = NewValue;
	if( HasChanged || GetAppliedValue() != Known )
	{
		NotifySubscribers();
	}
	// Runs after the subscribers, so if one of them forced yet another value, the variable gets
	// that latest one.
	TryUpdateCvarValue();
	if( DropsPending || HasChanged )
	{
		TellRowOfNewValue();
	}
}

// ForceSetValue does not report a refusal, so the type is checked here first; otherwise a refused
// value would still be marked as the user's.
void UKRUserSettingApplyType::LoadValue( const FVariant& value )
{
	FVariant NewValue;
	if( TakeOwnType( value, NewValue ) )
	{
		ForceSetValue( NewValue, true );
		bHasUserValue = true;
	}
}

// Drops the pending value in every case, then goes back to the default unless the setting is
// marked as non-reversible and force is false.
void UKRUserSettingApplyType::ResetToDefaultValue( bool force )
{
	TellRowOfReset();
	const FVariant Known = GetAppliedValue();
	const bool DropsPending = !PendingValue.IsEmpty();
	PendingValue.Empty();

	const bool IsReset = ( Known != DefaultValue || AppliedValue != DefaultValue )
		&& ( force || !UserSetting->HasEditabilityDisqualifier( ESettingEditabilityDisqualifier::USED_NonReversible ) );
	if( IsReset )
	{
		UE_LOG( LogUserSetting, Verbose, TEXT( "User setting (%s) restore to default value from %s to %s" ), *GetKey(), *VariantAsString( AppliedValue ),
			*VariantAsString( DefaultValue ) );
		AppliedValue = DefaultValue;
	}
	// Without a reset, the loss of the pending value alone can still change what GetAppliedValue
	// returns, and then the others need to know.
	if( IsReset || GetAppliedValue() != Known )
	{
		TryUpdateCvarValue();
		NotifySubscribers();
	}
	if( IsReset || DropsPending )
	{
		TellRowOfNewValue();
	}
	bHasUserValue = false;
}

void UKRUserSettingApplyType::ClearPendingChanges()
{
	if( !PendingValue.IsEmpty() )
	{
		PendingValue.Empty();
		TellRowOfNewValue();
	}
}

// Replaces the default without converting: an int32 1 is refused where the default is a float. As
// long as the user has chosen nothing, the applied value and the console variable follow the new
// default, but neither the subscribers nor the row are told.
void UKRUserSettingApplyType::OverrideDefaultValue( const FVariant& value )
{
	if( value.GetType() != DefaultValue.GetType() )
	{
		UE_LOG( LogUserSetting, Warning, TEXT( "Failed to set override value for %s from %s to %s" ), *GetKey(), *VariantAsString( AppliedValue ),
			*VariantAsString( value ) );
		return;
	}
	const FVariant Previous = DefaultValue;
	DefaultValue = value;
	if( !bHasUserValue )
	{
		AppliedValue = value;
		TryUpdateCvarValue();
	}
	UE_LOG( LogUserSetting, Verbose, TEXT( "User setting (%s) Override deault value from %s to %s" ), *GetKey(), *VariantAsString( Previous ),
		*VariantAsString( DefaultValue ) );
}

// An empty result means that there is no user choice to store.
const FVariant& UKRUserSettingApplyType::GetValueToSave() const { return bHasUserValue ? AppliedValue : NoValue; }

bool UKRUserSettingApplyType::HasPendingChanges() const { return !AppliedValue.IsEmpty() && !PendingValue.IsEmpty() && AppliedValue != PendingValue; }

// ---------------------------------------------------------------------------------------------------------------------
// Subscribers

void UKRUserSettingApplyType::PurgeDeadSubscribers()
{
	// A delegate stops being bound when its object is destroyed, so subscribers that never
	// unsubscribed disappear here.
	OptionUpdatedSubscribers.RemoveAll( []( const FOnOptionUpdated& Subscriber ) { return !Subscriber.IsBound(); } );
	DynamicOptionUpdatedSubscribers.RemoveAll( []( const FOptionUpdated& Subscriber ) { return !Subscriber.IsBound(); } );
}

void UKRUserSettingApplyType::NotifySubscribers()
{
	PurgeDeadSubscribers();
	// The loops run over copies because a callback may add or remove subscribers, which would
	// change the arrays during iteration. Someone removed in the meantime is still called in this
	// round.
	const TArray<FOnOptionUpdated> Subscribers = OptionUpdatedSubscribers;
	const TArray<FOptionUpdated> DynamicSubscribers = DynamicOptionUpdatedSubscribers;
	for( const FOnOptionUpdated& Subscriber : Subscribers )
	{
		// Checked again because an earlier callback may have destroyed this subscriber's object.
		if( Subscriber.IsBound() )
		{
			UE_LOG( LogUserSetting, VeryVerbose, TEXT( "User setting (%s) OnOptionUpdated called %s" ), *GetKey(), *GetNameSafe( Subscriber.GetUObject() ) );
			// Reads the value anew for each call: if an earlier subscriber forced another value,
			// the later ones get the newer one.
			Subscriber.Execute( GetKey(), GetAppliedValue() );
		}
	}
	for( const FOptionUpdated& Subscriber : DynamicSubscribers )
	{
		if( Subscriber.IsBound() )
		{
			UE_LOG(
				LogUserSetting, VeryVerbose, TEXT( "User setting (%s) LegacyOptionUpdated called %s" ), *GetKey(), *GetNameSafe( Subscriber.GetUObject() ) );
			Subscriber.Execute( GetKey() );
		}
	}
}

// Duplicates are not filtered out, so a delegate added twice is called twice.
void UKRUserSettingApplyType::AddSubscriber( const FOnOptionUpdated& subscriber )
{
	PurgeDeadSubscribers();
	OptionUpdatedSubscribers.Add( subscriber );
	UE_LOG( LogUserSetting, VeryVerbose, TEXT( "User setting (%s) subscriber added %s" ), *GetKey(), *GetNameSafe( subscriber.GetUObject() ) );
}

void UKRUserSettingApplyType::AddSubscriber( const FOptionUpdated& subscriber )
{
	PurgeDeadSubscribers();
	DynamicOptionUpdatedSubscribers.Add( subscriber );
	UE_LOG( LogUserSetting, VeryVerbose, TEXT( "User setting (%s) subscriber added %s" ), *GetKey(), *GetNameSafe( subscriber.GetUObject() ) );
}

// Takes the count as an argument so that the removal happens in the caller. Inside UE_LOG it would
// be skipped whenever this log level is off.
static void LogRemoval( const FString& Key, int32 NumRemoved, const UObject* Object )
{
	UE_LOG( LogUserSetting, VeryVerbose, TEXT( "User setting (%s) subscriber %s removed %s" ), *Key,
		NumRemoved > 0 ? TEXT( "succesfully" ) : TEXT( "NOT succesfully" ), *GetNameSafe( Object ) );
}

// Matches by object and not by function, so removing one callback removes all native callbacks of
// that object.
void UKRUserSettingApplyType::RemoveSubscriber( const FOnOptionUpdated& subscriber )
{
	PurgeDeadSubscribers();
	const UObject* const Object = subscriber.GetUObject();
	LogRemoval( GetKey(), OptionUpdatedSubscribers.RemoveAll( [ Object ]( const FOnOptionUpdated& Other ) { return Other.GetUObject() == Object; } ), Object );
}

// Dynamic delegates can be compared, so only entries with the same object and function go.
void UKRUserSettingApplyType::RemoveSubscriber( const FOptionUpdated& subscriber )
{
	PurgeDeadSubscribers();
	LogRemoval( GetKey(), DynamicOptionUpdatedSubscribers.RemoveAll( [ &subscriber ]( const FOptionUpdated& Other ) { return Other == subscriber; } ),
		subscriber.GetUObject() );
}

void UKRUserSettingApplyType::RemoveObjectAsSubscriber( UObject* object )
{
	PurgeDeadSubscribers();
	if( object )
	{
		OptionUpdatedSubscribers.RemoveAll( [ object ]( const FOnOptionUpdated& Subscriber ) { return Subscriber.IsBoundToObject( object ); } );
		DynamicOptionUpdatedSubscribers.RemoveAll( [ object ]( const FOptionUpdated& Subscriber ) { return Subscriber.GetUObject() == object; } );
		OnRestartValueRecorded.RemoveAll( object );
	}
	UE_LOG( LogUserSetting, VeryVerbose, TEXT( "User setting (%s) subscriber removed %s" ), *GetKey(), *GetNameSafe( object ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Debug display

FString UKRUserSettingApplyType::GetCommonDebugData() const
{
	// The default is marked as overridden when it no longer matches what the setting itself
	// declares.
	return FString::Printf( TEXT( "%s | applied: %s | pending: %s | default%s: %s" ), *GetKey(), *VariantAsString( AppliedValue ),
		*VariantAsString( PendingValue ), DefaultValue == UserSetting->GetDefaultValue() ? TEXT( "" ) : TEXT( "(Overridden)" ),
		*VariantAsString( DefaultValue ) );
}

void UKRUserSettingApplyType::GetDebugData( TArray<FString>& out_debugData ) const
{
	out_debugData.Add( GetCommonDebugData() + FString::Printf( TEXT( " | global: %d" ), int32( GetOwnerOptionInterface()->IsGlobalManager() ) ) );
}
