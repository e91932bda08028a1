#include "wrapper/WebClient.h"

#include <curl/curl.h>

namespace
{
constexpr size_t largestAnswer = 1 << 20;
constexpr long mostRedirections = 5;
constexpr int longestWaitMs = 1000;

size_t Collect (char* bytes, size_t, size_t count, void* destination)
{
    auto& body = *static_cast<std::string*> (destination);

    if (body.size() + count > largestAnswer)
        return 0;

    body.append (bytes, count);
    return count;
}

/** Looked up for the first request, since the plug-in has to load on machines without it as well. */
struct Curl
{
    Curl() : ready (curl_multi_wakeup != nullptr && curl_global_init (CURL_GLOBAL_DEFAULT) == CURLE_OK) {}

    juce::DynamicLibrary library { "libcurl.so.4" };

#define FIND(name) decltype (&::name) const name = reinterpret_cast<decltype (&::name)> (library.getFunction (#name))
    FIND (curl_global_init);
    FIND (curl_slist_append);
    FIND (curl_slist_free_all);
    FIND (curl_easy_init);
    FIND (curl_easy_setopt);
    FIND (curl_easy_getinfo);
    FIND (curl_easy_cleanup);
    FIND (curl_multi_init);
    FIND (curl_multi_add_handle);
    FIND (curl_multi_perform);
    FIND (curl_multi_info_read);
    FIND (curl_multi_remove_handle);
    FIND (curl_multi_cleanup);
    FIND (curl_multi_poll);
    FIND (curl_multi_wakeup); // the latest of them to have been added
#undef FIND

    const bool ready;
};

const Curl& GetCurl()
{
    static const Curl curl;
    return curl;
}
} // namespace

WebClient::WebClient() : transfers (GetCurl().ready ? GetCurl().curl_multi_init() : nullptr) {}

WebClient::~WebClient()
{
    if (transfers != nullptr)
        GetCurl().curl_multi_cleanup (transfers);
}

void WebClient::Cancel()
{
    cancelled = true;

    if (transfers != nullptr)
        GetCurl().curl_multi_wakeup (transfers);
}

WebClient::Answer WebClient::Perform (const juce::String& address, const std::string* json, int timeoutMs)
{
    if (transfers == nullptr)
        return {};

    const auto& curl = GetCurl();
    const std::unique_ptr<curl_slist, decltype (&curl_slist_free_all)> jsonHeader (
        curl.curl_slist_append (nullptr, "Content-Type: application/json"), curl.curl_slist_free_all);
    const std::unique_ptr<CURL, decltype (&curl_easy_cleanup)> request (curl.curl_easy_init(), curl.curl_easy_cleanup);
    const auto set = [&] (CURLoption option, auto value)
    { return curl.curl_easy_setopt (request.get(), option, value); };

    if (set (CURLOPT_PROTOCOLS_STR, "http,https") != CURLE_OK)
        return {}; // an old release, which would open anything

    Answer answer;
    set (CURLOPT_URL, address.toRawUTF8());
    set (CURLOPT_NOSIGNAL, 1L);
    set (CURLOPT_TIMEOUT_MS, long { timeoutMs });
    set (CURLOPT_WRITEFUNCTION, &Collect);
    set (CURLOPT_WRITEDATA, &answer.body);

    if (json != nullptr)
    {
        set (CURLOPT_HTTPHEADER, jsonHeader.get());
        set (CURLOPT_POSTFIELDS, json->c_str());
    }
    else
    {
        set (CURLOPT_FOLLOWLOCATION, 1L);
        set (CURLOPT_MAXREDIRS, mostRedirections);
    }

    if (curl.curl_multi_add_handle (transfers, request.get()) != CURLM_OK)
        return {};

    if (RunTransfer())
        curl.curl_easy_getinfo (request.get(), CURLINFO_RESPONSE_CODE, &answer.status);

    curl.curl_multi_remove_handle (transfers, request.get());
    return answer;
}

bool WebClient::RunTransfer()
{
    const auto& curl = GetCurl();
    int count = 0;

    while (! cancelled && curl.curl_multi_perform (transfers, &count) == CURLM_OK)
    {
        if (const auto* done = curl.curl_multi_info_read (transfers, &count))
            return done->data.result == CURLE_OK;

        if (curl.curl_multi_poll (transfers, nullptr, 0, longestWaitMs, nullptr) != CURLM_OK)
            break;
    }

    return false;
}
