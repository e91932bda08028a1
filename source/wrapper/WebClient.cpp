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

CURLM* CreateTransfers()
{
    [[maybe_unused]] static const auto initialised = curl_global_init (CURL_GLOBAL_DEFAULT);
    return curl_multi_init();
}
} // namespace

WebClient::WebClient() : transfers (CreateTransfers()) {}

WebClient::~WebClient() { curl_multi_cleanup (transfers); }

void WebClient::Cancel()
{
    cancelled = true;
    curl_multi_wakeup (transfers);
}

WebClient::Answer WebClient::Perform (const juce::String& address, const std::string* json, int timeoutMs)
{
    const std::unique_ptr<curl_slist, decltype (&curl_slist_free_all)> jsonHeader (
        curl_slist_append (nullptr, "Content-Type: application/json"), curl_slist_free_all);
    const std::unique_ptr<CURL, decltype (&curl_easy_cleanup)> request (curl_easy_init(), curl_easy_cleanup);
    const auto set = [&] (CURLoption option, auto value) { curl_easy_setopt (request.get(), option, value); };

    Answer answer;
    set (CURLOPT_URL, address.toRawUTF8());
    set (CURLOPT_PROTOCOLS_STR, "http,https");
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

    if (curl_multi_add_handle (transfers, request.get()) != CURLM_OK)
        return {};

    if (RunTransfer())
        curl_easy_getinfo (request.get(), CURLINFO_RESPONSE_CODE, &answer.status);

    curl_multi_remove_handle (transfers, request.get());
    return answer;
}

bool WebClient::RunTransfer()
{
    int count = 0;

    while (! cancelled && curl_multi_perform (transfers, &count) == CURLM_OK)
    {
        if (const auto* done = curl_multi_info_read (transfers, &count))
            return done->data.result == CURLE_OK;

        if (curl_multi_poll (transfers, nullptr, 0, longestWaitMs, nullptr) != CURLM_OK)
            break;
    }

    return false;
}
