/*
 * Carries the outcome of a function that can fail. MakeValue and MakeError wrap their argument in
 * different tag types, and the tag selects the constructor, so the two stay distinct even where
 * value and error have the same type. Each constructor fills one optional and leaves the other
 * unset.
 */
#pragma once

#include "Misc/Optional.h"
#include "Templates/UnrealTemplate.h"

namespace UE::Core::Private
{
	template<typename T> struct TValueArgument
	{
		T Value;
	};
	template<typename T> struct TErrorArgument
	{
		T Error;
	};
}

/** The result of a function that can fail: either its value or the error. */
template<typename ValueType, typename ErrorType> class TValueOrError
{
public:
	template<typename T>
	TValueOrError(UE::Core::Private::TValueArgument<T>&& Argument)
		: Value(MoveTemp(Argument.Value))
	{}
	template<typename T>
	TValueOrError(UE::Core::Private::TErrorArgument<T>&& Argument)
		: Error(MoveTemp(Argument.Error))
	{}

	bool IsValid() const { return Value.IsSet(); }
	bool HasValue() const { return Value.IsSet(); }
	/* Requires HasValue(); GetError() likewise requires that it is false. */
	ValueType& GetValue() { return Value.GetValue(); }
	const ValueType& GetValue() const { return Value.GetValue(); }
	ErrorType& GetError() { return Error.GetValue(); }
	const ErrorType& GetError() const { return Error.GetValue(); }

private:
	TOptional<ValueType> Value;
	TOptional<ErrorType> Error;
};

/* The decay makes the wrapper hold an object, not a reference. */
template<typename T> UE::Core::Private::TValueArgument<std::decay_t<T>> MakeValue(T&& Value) { return { Forward<T>(Value) }; }

template<typename T> UE::Core::Private::TErrorArgument<std::decay_t<T>> MakeError(T&& Error) { return { Forward<T>(Error) }; }
