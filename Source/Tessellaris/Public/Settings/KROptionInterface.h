#pragma once

#include "Delegates/Delegate.h"
#include "Misc/Variant.h"
#include "Templates/SubclassOf.h"
#include "UObject/Interface.h"
#include "UObject/ScriptDelegates.h"
#include "UObject/ScriptInterface.h"
#include "KROptionInterface.generated.h"

class UKRUserSettingApplyType;
class UKRUserSettingCategory;
class UUserWidget;
class UWorld;
struct FUserSettingCategoryMapping;

/** Called with the key and the new value when an option changes. */
using FOnOptionUpdated = TDelegate<void( FString, FVariant )>;

DECLARE_DYNAMIC_DELEGATE_OneParam( FOptionUpdated, FString, updatedCvar );

UINTERFACE( MinimalAPI, BlueprintType, meta=(CannotImplementInterfaceInBlueprint) )
class UKROptionInterface : public UInterface
{
	GENERATED_BODY()
};

/**
 * A store of settings. Each setting has a case-insensitive key and a value of one type: bool, int32, float or FName.
 * 
 * A value that is set stays pending until the changes are applied; the setting's apply type decides when it takes effect. A typed read is one lookup
 * and does not allocate, so code that reads a setting every frame should keep the key as an FString.
 */
class TESSELLARIS_API IKROptionInterface
{
	GENERATED_BODY()

public:
	/** Returns the applied value, or defaultValue if the key is unknown. */
	virtual FVariant GetOptionValue( const FString& key, const FVariant& defaultValue ) const = 0;
	/** Returns the value that a menu shows: the one chosen last, whether it is applied or not. */
	virtual FVariant GetOptionDisplayValue( const FString& key, const FVariant& defaultValue ) const = 0;
	virtual void SetOptionValue( const FString& key, const FVariant& value ) = 0;
	/** Applies the value at once and discards any pending value. */
	virtual void ForceSetOptionValue( const FString& key, const FVariant& value, const UObject* instigator ) = 0;
	virtual void SubscribeToOptionUpdate( const FString& key, const FOnOptionUpdated& onOptionUpdated ) = 0;
	/** Ends all subscriptions of the object that the delegate is bound to. */
	virtual void UnsubscribeToOptionUpdate( const FString& key, const FOnOptionUpdated& onOptionUpdated ) = 0;
	virtual bool IsDefaultValueApplied( const FString& key ) const = 0;
	virtual bool IsOptionEditable( const FString& key ) const { return true; }

	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void ApplyChanges() = 0;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void ResetAllSettingsToDefault() = 0;
	/** Resets the settings of a sub-category to their defaults, or those of the whole category if subCategory is null. */
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void ResetAllSettingsInCategory( TSubclassOf<UKRUserSettingCategory> category, TSubclassOf<UKRUserSettingCategory> subCategory ) = 0;

	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual bool GetBoolOptionValue( const FString& cvar ) const;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual bool GetBoolUIDisplayValue( const FString& cvar ) const;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void SetBoolOptionValue( const FString& cvar, bool value );
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual int32 GetIntOptionValue( const FString& cvar ) const;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual int32 GetIntUIDisplayValue( const FString& cvar ) const;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void SetIntOptionValue( const FString& cvar, int32 newValue );
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void SetNameOptionValue( const FString& cvar, FName newValue );
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual FName GetNameOptionValue( const FString& cvar ) const;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual float GetFloatOptionValue( const FString& cvar ) const;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual float GetFloatUIDisplayValue( const FString& cvar ) const;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void SetFloatOptionValue( const FString& cvar, float newValue );

	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual bool HasAnyUnsavedOptionValueChanges() const = 0;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual bool HasPendingApplyOptionValue( const FString& cvar ) const = 0;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void RevertUnsavedChanges() = 0;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual bool HasAnyPendingRestartOptionValue( const FString& cvar ) const = 0;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual bool GetRequireSessionRestart() const = 0;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual bool GetRequireGameRestart() const = 0;

	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void SubscribeToDynamicOptionUpdate( const FString& cvar, const FOptionUpdated& optionUpdatedDelegate ) = 0;
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void UnsubscribeToDynamicOptionUpdate( const FString& cvar, const FOptionUpdated& optionUpdatedDelegate ) = 0;
	/** Ends all subscriptions of the object, both native and script ones. */
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual void UnsubscribeToAllDynamicOptionUpdate( UObject* boundObject ) = 0;

	/** Returns the rows of the options menu, grouped by category. */
	UFUNCTION( BlueprintCallable, Category = "Option" )
	virtual TArray<FUserSettingCategoryMapping> GetCategorizedSettingWidgets( UObject* worldContext, UUserWidget* owningWidget ) = 0;

	/** Returns the store of this class that serves the world. May be called on a default object. */
	virtual IKROptionInterface* GetPrimaryOptionInterface( UWorld* world ) const = 0;
	/** Returns whether this is the only store of its class in the process. Only such a store mirrors its settings in console variables. */
	virtual bool IsGlobalManager() const { return false; }
	virtual bool IsInMainMenu() const { return false; }

	/** Gives all settings in menu order. */
	virtual void GetAllUserSettings( TArray<UKRUserSettingApplyType*>& out_userSettings ) const = 0;
	/** Finds a setting by its key; null if the key is unknown. */
	virtual UKRUserSettingApplyType* FindUserSetting( const FString& key ) const = 0;

	// Typed access for bool, int32, float and FName. An unknown key or a mismatched type is logged; a read then returns the default, and a write does
	// nothing.
	template<typename T> T GetOptionValueTyped( const FString& key, const T& defaultValue = T() ) const;
	template<typename T> T GetOptionDisplayValueTyped( const FString& key, const T& defaultValue = T() ) const;
	template<typename T> void SetOptionValueTyped( const FString& key, const T& value );

private:
	template<typename T> T ReadValue( const FString& key, const FVariant* value, const T& defaultValue ) const;
};

UINTERFACE( MinimalAPI, meta=(CannotImplementInterfaceInBlueprint) )
class UKROptionInterfaceImpl : public UKROptionInterface
{
	GENERATED_BODY()
};

/** Implements the option interface by forwarding to the individual settings. A subclass only has to find them. */
class TESSELLARIS_API IKROptionInterfaceImpl : public IKROptionInterface
{
	GENERATED_BODY()

public:
	FVariant GetOptionValue( const FString& key, const FVariant& defaultValue ) const override;
	FVariant GetOptionDisplayValue( const FString& key, const FVariant& defaultValue ) const override;
	void SetOptionValue( const FString& key, const FVariant& value ) override;
	void ForceSetOptionValue( const FString& key, const FVariant& value, const UObject* instigator ) override;
	void SubscribeToOptionUpdate( const FString& key, const FOnOptionUpdated& onOptionUpdated ) override;
	void UnsubscribeToOptionUpdate( const FString& key, const FOnOptionUpdated& onOptionUpdated ) override;
	bool IsDefaultValueApplied( const FString& key ) const override;
	void ApplyChanges() override;
	void ResetAllSettingsToDefault() override;
	void ResetAllSettingsInCategory( TSubclassOf<UKRUserSettingCategory> category, TSubclassOf<UKRUserSettingCategory> subCategory ) override;
	bool HasAnyUnsavedOptionValueChanges() const override;
	bool HasPendingApplyOptionValue( const FString& cvar ) const override;
	void RevertUnsavedChanges() override;
	bool HasAnyPendingRestartOptionValue( const FString& cvar ) const override;
	bool GetRequireSessionRestart() const override;
	bool GetRequireGameRestart() const override;
	void SubscribeToDynamicOptionUpdate( const FString& cvar, const FOptionUpdated& optionUpdatedDelegate ) override;
	void UnsubscribeToDynamicOptionUpdate( const FString& cvar, const FOptionUpdated& optionUpdatedDelegate ) override;
	void UnsubscribeToAllDynamicOptionUpdate( UObject* boundObject ) override;
	TArray<FUserSettingCategoryMapping> GetCategorizedSettingWidgets( UObject* worldContext, UUserWidget* owningWidget ) override;
};
