#pragma once

#include "Misc/Variant.h"
#include "Settings/KROptionInterface.h"
#include "UObject/Object.h"
#include "KRUserSettingApplyType.generated.h"

class IConsoleVariable;
class UKRDynamicOptionsRow;
class UKRUserSetting;

/**
 * Holds the value of one setting in one store, its outer. A value that is set stays pending until the store applies its changes.
 * Classes derived from it say when a value takes effect otherwise. Every value has the type of the setting's default.
 */
UCLASS()
class TESSELLARIS_API UKRUserSettingApplyType : public UObject
{
	GENERATED_BODY()

public:
	/** Null when the setting names no class of this kind. */
	static UKRUserSettingApplyType* GetUserSettingApplyType( IKROptionInterface* owner, UKRUserSetting* setting );

	virtual void Init( UKRUserSetting* setting );
	/** True when the value in force has changed. */
	virtual bool OnApply( bool markUserValue );
	virtual void OnPreSessionRestart() {}
	virtual void OnPreRestartGame() {}
	virtual void SetValue( const FVariant& value );
	/** The value is in force at once. That alone does not make it the user's choice. */
	virtual void ForceSetValue( const FVariant& value, bool clearPending );
	/** Takes a saved value: it is in force, and the user's choice. */
	void LoadValue( const FVariant& value );
	/** Records a value for after a restart; false when the setting needs none. */
	virtual bool ForceSetPendingAppliedValue( const FVariant& value ) { return false; }
	virtual void ResetToDefaultValue( bool force );
	virtual void ClearPendingChanges();

	virtual const FVariant& GetAppliedValue() const { return AppliedValue; }
	virtual const FVariant& GetPendingValue() const { return PendingValue; }
	virtual const FVariant& GetDisplayValue() const { return PendingValue.IsEmpty() ? AppliedValue : PendingValue; }
	virtual const FVariant& GetDefaultValue() const { return DefaultValue; }
	/** Empty while the user has chosen nothing: the default then holds, also one of a later build. */
	virtual const FVariant& GetValueToSave() const;
	/** The value that is in force now or after the restart. */
	virtual const FVariant& GetPendingAppliedValue() const { return AppliedValue; }
	virtual bool HasPendingChanges() const;
	virtual bool HasSessionRestartRequiredChanges() const { return false; }
	virtual bool HasGameRestartRequiredChanges() const { return false; }
	virtual bool IsDefaultValueApplied() const { return AppliedValue == DefaultValue; }
	virtual void GetDebugData( TArray<FString>& out_debugData ) const;

	// The console variable of the same name, where the setting has one
	void TryRegisterCvarValue();
	void TryUpdateCvarValue();
	/** Takes over what somebody else has written there; false when nobody has. */
	bool CheckCvarValueForUpdates();

	/** Another default, also in force while the user has chosen nothing. */
	void OverrideDefaultValue( const FVariant& value );

	/** Those that are subscribed now are told; what they change in the list holds from the next time on. */
	void NotifySubscribers();
	void PurgeDeadSubscribers();
	void AddSubscriber( const FOnOptionUpdated& subscriber );
	void AddSubscriber( const FOptionUpdated& subscriber );
	void RemoveSubscriber( const FOnOptionUpdated& subscriber );
	void RemoveSubscriber( const FOptionUpdated& subscriber );
	void RemoveObjectAsSubscriber( UObject* object );

	void SetOptionRowWidget( UKRDynamicOptionsRow* row ) { OptionRowWidget = row; }
	/** Also when the row shows something that depends on another setting. */
	void TellRowOfNewValue() const;
	IKROptionInterface* GetOwnerOptionInterface() const;
	bool IsInMainMenu() const { return GetOwnerOptionInterface()->IsInMainMenu(); }
	const FString& GetKey() const;

	/** False for a type that settings do not have. */
	static bool StringAsVariant( const FString& text, EVariantTypes type, FVariant& out_value );
	static FString VariantAsString( const FVariant& value );
	/** Brings a bool or a number to the type; false for what cannot be said in it, and for bytes that are no value. */
	static bool ConvertValue( const FVariant& value, EVariantTypes type, FVariant& out_value );

	UPROPERTY( Transient )
	TObjectPtr<UKRUserSetting> UserSetting;

	/** The row of the options menu that shows the setting, if one does. */
	UPROPERTY( Transient )
	TObjectPtr<UKRDynamicOptionsRow> OptionRowWidget;

	/** A value was recorded that takes effect after a restart. */
	TMulticastDelegate<void( const FString&, const FVariant& )> OnRestartValueRecorded;

	/** The value in force is the user's choice, and is saved. */
	bool bHasUserValue = false;

protected:
	/** The value in the setting's own type; false, and a line in the log, when it has none. */
	bool TakeOwnType( const FVariant& value, FVariant& out_value ) const;
	/** The line that all types begin with, up to the default. */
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

	/** What the console variable held after the last write: it keeps fewer digits than the setting. */
	FVariant MirroredValue;
};
