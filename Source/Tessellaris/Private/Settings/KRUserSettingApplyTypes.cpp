/*
 * Variants of the base apply type that differ in when a choice takes effect: at once, at the next
 * start of the program, or at the end of the session. The first publishes a value while it is
 * still pending. The other two let OnApply park it in a second field and leave AppliedValue alone,
 * so the running game keeps the old value while the has-changes queries compare both. The session
 * variant acts like the base class in the main menu.
 */
#include "Settings/KRUserSettingApplyTypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUserSettingApplyTypes )

// ---------------------------------------------------------------------------------------------------------------------
// At once

void UKRUserSettingApplyType_UpdateInstantly::SetValue( const FVariant& value )
{
	// The base class only stages the value; the two calls below make it known before it is
	// applied.
	Super::SetValue( value );
	TryUpdateCvarValue();
	NotifySubscribers();
}

bool UKRUserSettingApplyType_UpdateInstantly::OnApply( bool markUserValue )
{
	if( !PendingValue.IsEmpty() && PendingValue != AppliedValue )
	{
		// Setting this before the base class runs makes it find no difference, so it does not
		// notify a second time and returns false. It still tells the row and empties PendingValue.
		AppliedValue = PendingValue; // everybody knows it already
		bHasUserValue |= markUserValue;
	}
	return Super::OnApply( markUserValue );
}

void UKRUserSettingApplyType_UpdateInstantly::ClearPendingChanges()
{
	if( !PendingValue.IsEmpty() )
	{
		// The pending value was already published, so taking it back must be published too, and
		// only after it is gone.
		PendingValue.Empty();
		TryUpdateCvarValue();
		NotifySubscribers();
		TellRowOfNewValue();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// At the next start of the program

bool UKRUserSettingApplyType_RequireGameRestart::OnApply( bool markUserValue )
{
	if( !PendingValue.IsEmpty() )
	{
		PendingGameRestartValue = PendingValue;
		PendingValue.Empty();
		TellRowOfRestart();
		OnRestartValueRecorded.Broadcast( GetKey(), PendingGameRestartValue );
	}
	return false;
}

void UKRUserSettingApplyType_RequireGameRestart::ForceSetValue( const FVariant& value, bool clearPending )
{
	FVariant NewValue;
	if( TakeOwnType( value, NewValue ) )
	{
		Super::ForceSetValue( NewValue, clearPending );
		// Replaces an older recorded choice. As it equals the applied value,
		// HasGameRestartRequiredChanges reports nothing to wait for.
		PendingGameRestartValue = NewValue;
	}
}

// Records a value for the next start without touching PendingValue and without broadcasting; the
// result tells whether the type was accepted.
bool UKRUserSettingApplyType_RequireGameRestart::ForceSetPendingAppliedValue( const FVariant& value )
{
	FVariant NewValue;
	if( !TakeOwnType( value, NewValue ) )
	{
		return false;
	}
	PendingGameRestartValue = NewValue;
	return true;
}

void UKRUserSettingApplyType_RequireGameRestart::ResetToDefaultValue( bool force )
{
	TellRowOfReset();
	PendingValue.Empty();
	if( force )
	{
		PendingGameRestartValue.Empty();
		AppliedValue = DefaultValue;
		TryUpdateCvarValue();
		NotifySubscribers();
		bHasUserValue = false;
	}
	else
	{
		// With 5 applied and a default of 3, the 3 is recorded and 5 stays in force. If the
		// default is already applied, nothing has to wait.
		PendingGameRestartValue = AppliedValue == DefaultValue ? FVariant() : DefaultValue;
	}
	TellRowOfNewValue();
}

const FVariant& UKRUserSettingApplyType_RequireGameRestart::GetValueToSave() const
{
	return PendingGameRestartValue.IsEmpty() ? Super::GetValueToSave() : PendingGameRestartValue;
}

bool UKRUserSettingApplyType_RequireGameRestart::HasGameRestartRequiredChanges() const
{
	// Choosing 3 and then 2 again while 2 is applied needs no restart, although a value is
	// recorded.
	return !PendingGameRestartValue.IsEmpty() && PendingGameRestartValue != AppliedValue;
}

void UKRUserSettingApplyType_RequireGameRestart::GetDebugData( TArray<FString>& out_debugData ) const
{
	out_debugData.Add( GetCommonDebugData() + TEXT( " | pending game restart: " ) + VariantAsString( PendingGameRestartValue ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// At the end of the session

bool UKRUserSettingApplyType_RequireSessionRestart::OnApply( bool markUserValue )
{
	// No session is running in the main menu, so the value can be applied directly, and an older
	// recorded one must not override it later.
	if( IsInMainMenu() )
	{
		PendingSessionRestartValue.Empty();
		return Super::OnApply( markUserValue );
	}
	if( !PendingValue.IsEmpty() )
	{
		PendingSessionRestartValue = PendingValue;
		PendingValue.Empty();
		TellRowOfRestart();
		bHasUserValue |= markUserValue;
		OnRestartValueRecorded.Broadcast( GetKey(), PendingSessionRestartValue );
	}
	return false;
}

// Puts the recorded value into force. The caller must run this before the new session reads its
// settings.
void UKRUserSettingApplyType_RequireSessionRestart::OnPreSessionRestart()
{
	if( !PendingSessionRestartValue.IsEmpty() )
	{
		// A copy, because ForceSetValue empties the member. Passing false keeps a choice that the
		// user has not applied yet.
		const FVariant Value = PendingSessionRestartValue;
		ForceSetValue( Value, false );
		bHasUserValue = true;
		// Needed for a refused value, where ForceSetValue returns without emptying it.
		PendingSessionRestartValue.Empty();
	}
}

void UKRUserSettingApplyType_RequireSessionRestart::ForceSetValue( const FVariant& value, bool clearPending )
{
	FVariant NewValue;
	if( TakeOwnType( value, NewValue ) )
	{
		Super::ForceSetValue( NewValue, clearPending );
		PendingSessionRestartValue.Empty();
	}
}

// False has two meanings: in the main menu nothing is recorded and the older record is dropped,
// while a refused type leaves the older record in place.
bool UKRUserSettingApplyType_RequireSessionRestart::ForceSetPendingAppliedValue( const FVariant& value )
{
	if( IsInMainMenu() )
	{
		PendingSessionRestartValue.Empty();
		return false;
	}
	FVariant NewValue;
	if( !TakeOwnType( value, NewValue ) )
	{
		return false;
	}
	PendingSessionRestartValue = NewValue;
	return true;
}

void UKRUserSettingApplyType_RequireSessionRestart::ResetToDefaultValue( bool force )
{
	// The base class resets right away here and, unless forced, still respects settings marked as
	// non-reversible.
	if( force || IsInMainMenu() )
	{
		PendingSessionRestartValue.Empty();
		Super::ResetToDefaultValue( force );
		return;
	}
	TellRowOfReset();
	PendingValue.Empty();
	PendingSessionRestartValue = AppliedValue == DefaultValue ? FVariant() : DefaultValue;
	TellRowOfNewValue();
}

const FVariant& UKRUserSettingApplyType_RequireSessionRestart::GetValueToSave() const
{
	return PendingSessionRestartValue.IsEmpty() || PendingSessionRestartValue == DefaultValue ? Super::GetValueToSave() : PendingSessionRestartValue;
}

bool UKRUserSettingApplyType_RequireSessionRestart::HasSessionRestartRequiredChanges() const
{
	return !IsInMainMenu() && !PendingSessionRestartValue.IsEmpty() && PendingSessionRestartValue != AppliedValue;
}

void UKRUserSettingApplyType_RequireSessionRestart::GetDebugData( TArray<FString>& out_debugData ) const
{
	out_debugData.Add( GetCommonDebugData() + TEXT( " | pending session restart: " ) + VariantAsString( PendingSessionRestartValue ) );
}
