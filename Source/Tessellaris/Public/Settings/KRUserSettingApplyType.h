#pragma once

#include "Misc/Variant.h"
#include "Settings/KROptionInterface.h"
#include "UObject/Object.h"
#include "UObject/WeakObjectPtr.h"
#include "KRUserSettingApplyType.generated.h"

class IConsoleVariable;
class UKRDynamicOptionsRow;
class UKRUserSetting;

/**
 * Holds the value of one setting in one store, which is its outer. A value that is set stays pending until the store applies its changes; subclasses
 * make it take effect at other times. Every value has the type of the setting's default.
 */
UCLASS()
class TESSELLARIS_API UKRUserSettingApplyType : public UObject
{
	GENERATED_BODY()

public:
	/** Creates the apply type object for a setting. Returns null if the setting names no valid apply type class. */
	static UKRUserSettingApplyType* GetUserSettingApplyType( IKROptionInterface* owner, UKRUserSetting* setting );

	virtual void Init( UKRUserSetting* setting );
	/** Applies the pending value. Returns whether the applied value has changed. */
	virtual bool OnApply( bool markUserValue );
	virtual void OnPreSessionRestart() {}
	virtual void OnPreRestartGame() {}
	virtual void SetValue( const FVariant& value );
	/** Applies the value at once, without marking it as the user's choice. */
	virtual void ForceSetValue( const FVariant& value, bool clearPending );
	/** Applies a saved value and marks it as the user's choice. */
	void LoadValue( const FVariant& value );
	/** Records a value that takes effect after a restart. Returns false if the setting needs no restart. */
	virtual bool ForceSetPendingAppliedValue( const FVariant& value ) { return false; }
	virtual void ResetToDefaultValue( bool force );
	virtual void ClearPendingChanges();

	virtual const FVariant& GetAppliedValue() const { return AppliedValue; }
	virtual const FVariant& GetPendingValue() const { return PendingValue; }
	virtual const FVariant& GetDisplayValue() const { return PendingValue.IsEmpty() ? AppliedValue : PendingValue; }
	virtual const FVariant& GetDefaultValue() const { return DefaultValue; }
	/** Returns the value to save. It is empty while the user has chosen nothing, so that the default applies, even if a later build changes it. */
	virtual const FVariant& GetValueToSave() const;
	/** Returns the value that will be in effect after a restart; the applied value if none is waiting. */
	virtual const FVariant& GetPendingAppliedValue() const { return AppliedValue; }
	virtual bool HasPendingChanges() const;
	virtual bool HasSessionRestartRequiredChanges() const { return false; }
	virtual bool HasGameRestartRequiredChanges() const { return false; }
	virtual bool IsDefaultValueApplied() const { return AppliedValue == DefaultValue; }
	virtual void GetDebugData( TArray<FString>& out_debugData ) const;

	// These keep the console variable of the same name in step, if the setting has one.
	void TryRegisterCvarValue();
	void TryUpdateCvarValue();
	/** Adopts a value that other code has written to the console variable. Returns false if the variable is unchanged. */
	bool CheckCvarValueForUpdates();

	/** Replaces the default value, and applies it if the user has chosen nothing. */
	void OverrideDefaultValue( const FVariant& value );

	/** Calls the current subscribers. Subscriptions that they add or remove take effect from the next notification on. */
	void NotifySubscribers();
	void PurgeDeadSubscribers();
	void AddSubscriber( const FOnOptionUpdated& subscriber );
	void AddSubscriber( const FOptionUpdated& subscriber );
	void RemoveSubscriber( const FOnOptionUpdated& subscriber );
	void RemoveSubscriber( const FOptionUpdated& subscriber );
	void RemoveObjectAsSubscriber( UObject* object );

	/** Sets the row of the options menu that shows the setting. */
	void SetOptionRowWidget( UKRDynamicOptionsRow* row );
	/** Returns null if there is no such row, or if its menu is gone. */
	UKRDynamicOptionsRow* GetOptionRowWidget() const;
	/** Refreshes the setting's menu row. Also called when the row shows something that depends on another setting. */
	void TellRowOfNewValue() const;
	IKROptionInterface* GetOwnerOptionInterface() const;
	bool IsInMainMenu() const { return GetOwnerOptionInterface()->IsInMainMenu(); }
	const FString& GetKey() const;

	/** Parses text into a variant of the type. Returns false for a type that settings cannot have. */
	static bool StringAsVariant( const FString& text, EVariantTypes type, FVariant& out_value );
	static FString VariantAsString( const FVariant& value );
	/** Converts a bool or a number to the type. Returns false if the type cannot represent the value, or if the variant's bytes are invalid. */
	static bool ConvertValue( const FVariant& value, EVariantTypes type, FVariant& out_value );

	UPROPERTY( Transient )
	TObjectPtr<UKRUserSetting> UserSetting;

	/** Held weakly, because the store outlives the menu and the player's world. */
	UPROPERTY( Transient )
	TWeakObjectPtr<UKRDynamicOptionsRow> OptionRowWidget;

	/** Broadcast when a value that takes effect after a restart has been recorded. */
	TMulticastDelegate<void( const FString&, const FVariant& )> OnRestartValueRecorded;

	/** Whether the applied value is the user's choice, and is therefore saved. */
	bool bHasUserValue = false;

protected:
	/** Converts a value to the setting's own type. Logs and returns false if it cannot be converted. */
	bool TakeOwnType( const FVariant& value, FVariant& out_value ) const;
	/** Returns the start of the debug line that all apply types share: the key and the applied, pending and default values. */
	FString GetCommonDebugData() const;
	void TellRowOfRestart() const;
	void TellRowOfReset() const;

	FVariant AppliedValue;
	FVariant PendingValue; // empty when there is none
	FVariant DefaultValue;

private:
	IConsoleVariable* FindCvar() const;
	FVariant ReadCvar( const IConsoleVariable& cvar ) const;

	TArray<FOnOptionUpdated> OptionUpdatedSubscribers;
	TArray<FOptionUpdated> DynamicOptionUpdatedSubscribers;

	/** The value of the console variable after the last write. Kept separately, because the variable stores fewer digits than the setting. */
	FVariant MirroredValue;
};
