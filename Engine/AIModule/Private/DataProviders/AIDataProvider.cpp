/*
 * Resolves float and bool values that may be bound to a provider, such as the named parameters of
 * the query that is running.
 */
#include "DataProviders/AIDataProvider.h"

#include "EnvironmentQuery/EnvQueryManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AIDataProvider)

bool UAIDataProvider_QueryParams::FindValue(const UObject& Owner, int32 RequestId, float& OutValue) const
{
	const UEnvQueryManager* const Manager = UEnvQueryManager::GetCurrent(&Owner);
	if (!Manager || !Manager->HasNamedParam(RequestId, ParamName))
	{
		return false;
	}
	OutValue = Manager->FindNamedParam(RequestId, ParamName);
	return true;
}

void FAIDataProviderFloatValue::BindData(const UObject* Owner, int32 RequestId) const
{
	float Bound = 0.f;
	// Reset first, so that a failed lookup leaves no value from an earlier request.
	Value.Reset();
	if (Owner && DataBinding && DataBinding->FindValue(*Owner, RequestId, Bound))
	{
		Value = Bound;
	}
}

void FAIDataProviderBoolValue::BindData(const UObject* Owner, int32 RequestId) const
{
	float Bound = 0.f;
	Value.Reset();
	if (Owner && DataBinding && DataBinding->FindValue(*Owner, RequestId, Bound))
	{
		// Zero and negative numbers become false, and 0.5 becomes true.
		Value = Bound > 0.f;
	}
}
