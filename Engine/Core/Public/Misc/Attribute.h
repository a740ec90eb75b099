#pragma once

#include "Delegates/Delegate.h"
#include "Misc/Optional.h"

/** Holds a value, or a function that returns the current value. */
template<typename ObjectType> class TAttribute
{
public:
	using FGetter = TDelegate<ObjectType()>;

	TAttribute() = default;
	template<typename OtherType>
		requires std::is_convertible_v<OtherType, ObjectType>
	TAttribute(const OtherType& InInitialValue)
		: Value(ObjectType(InInitialValue))
	{}

	static TAttribute Create(const FGetter& InGetter)
	{
		TAttribute Attribute;
		Attribute.Getter = InGetter;
		return Attribute;
	}
	template<typename FunctorType> static TAttribute CreateLambda(FunctorType&& InFunctor)
	{
		return Create(FGetter::CreateLambda(Forward<FunctorType>(InFunctor)));
	}

	/** Returns whether there is a value or a function. */
	bool IsSet() const { return Value.IsSet() || IsBound(); }
	bool IsBound() const { return Getter.IsBound(); }
	/** Sets the value. It replaces a function too. */
	void Set(const ObjectType& InNewValue)
	{
		Value = InNewValue;
		Getter.Unbind();
	}
	/** Returns a default value if the attribute is not set. */
	ObjectType Get() const { return Get(ObjectType()); }
	ObjectType Get(const ObjectType& DefaultValue) const { return IsBound() ? Getter.Execute() : Value.Get(DefaultValue); }

private:
	TOptional<ObjectType> Value;
	FGetter Getter;
};
