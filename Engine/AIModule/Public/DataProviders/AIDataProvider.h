#pragma once

#include "Misc/Optional.h"
#include "UObject/Object.h"
#include "AIDataProvider.generated.h"

/** Provides the value of a property that is bound to it. It is asked each time that a query runs. */
UCLASS(EditInlineNew, Abstract, CollapseCategories)
class AIMODULE_API UAIDataProvider : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the value for this run of a query. Returns false if there is none. */
	virtual bool FindValue(const UObject& Owner, int32 RequestId, float& OutValue) const { return false; }
};

/** Provides the value of the query parameter with this name. */
UCLASS(EditInlineNew)
class AIMODULE_API UAIDataProvider_QueryParams : public UAIDataProvider
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=Provider)
	FName ParamName;

	virtual bool FindValue(const UObject& Owner, int32 RequestId, float& OutValue) const override;
};

USTRUCT()
struct AIMODULE_API FAIDataProviderValue
{
	GENERATED_BODY()

	/** Where the value comes from. Without a binding, it is the default value. */
	UPROPERTY(EditAnywhere, Instanced, Category=Value)
	TObjectPtr<UAIDataProvider> DataBinding;

	bool IsDynamic() const { return DataBinding != nullptr; }
};

/** A number that a query can bind to a parameter. Call BindData before GetValue. */
USTRUCT()
struct AIMODULE_API FAIDataProviderFloatValue : public FAIDataProviderValue
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Value)
	float DefaultValue = 0.f;

	void BindData(const UObject* Owner, int32 RequestId) const;
	float GetValue() const { return Value.Get(DefaultValue); }

private:
	mutable TOptional<float> Value;
};

USTRUCT()
struct AIMODULE_API FAIDataProviderBoolValue : public FAIDataProviderValue
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, Category=Value)
	bool DefaultValue = false;

	void BindData(const UObject* Owner, int32 RequestId) const;
	bool GetValue() const { return Value.Get(DefaultValue); }

private:
	mutable TOptional<bool> Value;
};
