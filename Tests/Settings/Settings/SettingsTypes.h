#pragma once

#include "Settings/KRDynamicOptionsRow.h"
#include "Settings/KROptionInterface.h"
#include "Settings/KRUserSettingApplyType.h"
#include "UObject/Object.h"
#include "SettingsTypes.generated.h"

/** A store that says of itself what a test wants. */
UCLASS()
class UTestOptionStore : public UObject, public IKROptionInterfaceImpl
{
	GENERATED_BODY()

public:
	virtual void GetAllUserSettings(TArray<UKRUserSettingApplyType*>& OutSettings) const override;
	virtual UKRUserSettingApplyType* FindUserSetting(const FString& Key) const override { return Settings.FindRef(Key); }
	virtual IKROptionInterface* GetPrimaryOptionInterface(UWorld* World) const override { return const_cast<UTestOptionStore*>(this); }
	virtual bool IsGlobalManager() const override { return bIsGlobal; }
	virtual bool IsInMainMenu() const override { return bIsInMainMenu; }

	/** Makes a setting that starts at the value, with a console variable of the same name. */
	UKRUserSettingApplyType* Add(const TCHAR* Key, const FVariant& Default, UClass* ApplyType = UKRUserSettingApplyType::StaticClass());

	UPROPERTY()
	TMap<FString, TObjectPtr<UKRUserSettingApplyType>> Settings;

	bool bIsGlobal = true;
	bool bIsInMainMenu = false;
};

/** Remembers what it is told, by code and by name. */
UCLASS()
class UTestSubscriber : public UObject
{
	GENERATED_BODY()

public:
	void OnUpdated(FString Key, FVariant Value);
	UFUNCTION()
	void OnDynamicUpdated(FString Key) { DynamicKeys.Add(Key); }

	/** Everything that it was told, with blanks between. */
	FString Told;
	TArray<FString> DynamicKeys;
	TFunction<void()> Reaction;
};
