#pragma once

#include "Settings/KRUserSettingApplyType.h"
#include "KRUserSettingApplyTypes.generated.h"

/** Updates the console variable and the subscribers as soon as a value is chosen. The value is saved when the store applies its changes. */
UCLASS()
class TESSELLARIS_API UKRUserSettingApplyType_UpdateInstantly : public UKRUserSettingApplyType
{
	GENERATED_BODY()

public:
	bool OnApply( bool markUserValue ) override;
	void SetValue( const FVariant& value ) override;
	void ClearPendingChanges() override;
	const FVariant& GetAppliedValue() const override { return GetDisplayValue(); }
};

/** Only records the value when it is applied; it takes effect at the next start of the program. */
UCLASS()
class TESSELLARIS_API UKRUserSettingApplyType_RequireGameRestart : public UKRUserSettingApplyType
{
	GENERATED_BODY()

public:
	bool OnApply( bool markUserValue ) override;
	void OnPreRestartGame() override {}
	void ForceSetValue( const FVariant& value, bool clearPending ) override;
	bool ForceSetPendingAppliedValue( const FVariant& value ) override;
	void ResetToDefaultValue( bool force ) override;
	const FVariant& GetDisplayValue() const override { return PendingValue.IsEmpty() ? GetPendingAppliedValue() : PendingValue; }
	const FVariant& GetPendingAppliedValue() const override { return PendingGameRestartValue.IsEmpty() ? AppliedValue : PendingGameRestartValue; }
	const FVariant& GetValueToSave() const override;
	bool HasGameRestartRequiredChanges() const override;
	void GetDebugData( TArray<FString>& out_debugData ) const override;

private:
	FVariant PendingGameRestartValue; // empty when there is none
};

/** Defers a value until the session ends. In the main menu, the value takes effect at once. */
UCLASS()
class TESSELLARIS_API UKRUserSettingApplyType_RequireSessionRestart : public UKRUserSettingApplyType
{
	GENERATED_BODY()

public:
	bool OnApply( bool markUserValue ) override;
	void OnPreSessionRestart() override;
	void ForceSetValue( const FVariant& value, bool clearPending ) override;
	bool ForceSetPendingAppliedValue( const FVariant& value ) override;
	void ResetToDefaultValue( bool force ) override;
	const FVariant& GetDisplayValue() const override { return PendingValue.IsEmpty() ? GetPendingAppliedValue() : PendingValue; }
	const FVariant& GetPendingAppliedValue() const override { return PendingSessionRestartValue.IsEmpty() ? AppliedValue : PendingSessionRestartValue; }
	const FVariant& GetValueToSave() const override;
	bool HasSessionRestartRequiredChanges() const override;
	void GetDebugData( TArray<FString>& out_debugData ) const override;

private:
	FVariant PendingSessionRestartValue; // empty when there is none
};
